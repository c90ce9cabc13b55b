#pragma once

#include "tarpan/kernels/frame.hpp"

// The kernels of proteins under gamma rates. Where the sites below a node look the same at all
// tips, they are computed once.
namespace tarpan {

int UpdateProteinGroups(const ModelArrays& model, const Sites& sites, const UpdateTask& task,
                        Workspace& workspace);
void FinishProteinGroups(const ModelArrays& model, const Sites& sites, const int* firstEqual,
                         double* vector, Workspace& workspace);
void WeighProteinGroups(const ModelArrays& model, const Sites& sites, const Side& subtree,
                        double branch, double* table, Workspace& workspace);
ExactSum GraftProteinGroups(const ModelArrays& model, const Sites& sites, const GraftTask& task,
                            Workspace& workspace);

}  // namespace tarpan
