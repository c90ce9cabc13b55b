#pragma once

#include <span>
#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Matrices are dense, row by row.

// Gives entries (i, j) and (j, i) their mean.
void Make_Symmetric(std::span<double> matrix, int n);

// These work on a matrix with a row and a column for each state of the tree's model.
double Get_Sum_Of_Cells(std::span<const double> matrix, const Phylo_Tree& tree);
void Divide_Cells(std::span<double> matrix, double x, const Phylo_Tree& tree);
void Round_Down_Freq_Patt(std::span<double> matrix, const Phylo_Tree& tree);  // to whole numbers

// Divide or multiply column j by v[j].
void Divide_Mat_By_Vect(std::span<double> matrix, std::span<const double> v, int n);
void Multiply_Mat_By_Vect(std::span<double> matrix, std::span<const double> v, int n);

double Mean(std::span<const double> x);
double Var(std::span<const double> x);  // the mean square distance from the mean

// The product of A and B. The run ends when their sizes don't fit.
std::vector<double> Matrix_Mult(std::span<const double> A, std::span<const double> B, int rowsOfA,
                                int columnsOfA, int rowsOfB, int columnsOfB);

std::vector<double> Matrix_Transpose(std::span<const double> A, int n);

}  // namespace sorrel
