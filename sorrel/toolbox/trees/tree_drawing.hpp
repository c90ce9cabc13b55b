#pragma once

#include <cstdio>
#include <memory>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Draws a tree as PostScript: the root on the left, a row for each tip, lengths to scale.

std::unique_ptr<Tree_Draw> DR_Make_Tdraw_Struct(const Phylo_Tree& tree);
void DR_Init_Tdraw_Struct(Tree_Draw& draw);  // an A4 page

// A document is a header, its pages and an end. The run ends when there is no file.
void DR_Print_Postscript_Header(int n_pages, std::FILE* stream);
void DR_Print_Tree_Postscript(int page, std::FILE* stream, Phylo_Tree& tree);
void DR_Print_Postscript_EOF(std::FILE* stream);

// Fills the tree's `draw_info`. A tree without a root gets one in the middle of its first edge.
void DR_Get_Tree_Coord(Phylo_Tree& tree);

// Places the root on an edge, at `root_pos` or in the middle.
void Add_Root(Phylo_Edge* edge, Phylo_Tree& tree);

}  // namespace sorrel
