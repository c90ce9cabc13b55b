/*
 * Computes a place on the page for each node and writes the lines and names as PostScript.
 * Distances from the root are scaled to x, while y comes from giving the tips equal rows and
 * placing a parent midway between its children. The root has no entry in the coordinates; it is
 * drawn as a vertical line at x 0 that joins the two halves. A header has to be written before the
 * pages, since they use the short operators it defines.
 */
#include "sorrel/toolbox/trees/tree_drawing.hpp"

#include <algorithm>
#include <cmath>
#include <string>

#include "sorrel/base/console.hpp"
#include "sorrel/base/files.hpp"
#include "sorrel/toolbox/trees/tree_distances.hpp"

namespace sorrel {
namespace {

constexpr double kLetterWidth = 8.66667;

int DR_Get_Tree_Box_Width(const Tree_Draw& draw, const Phylo_Tree& tree) {
  std::size_t longest = 0;
  for (int tip = 0; tip < tree.n_taxa; ++tip) {
    longest = std::max(longest, tree.nodes[tip].name.size());
  }
  // Keeps room on the right for the longest name: ten characters take about 87 of a width of 510
  // and leave 423.
  return static_cast<int>(draw.page_width - kLetterWidth * static_cast<double>(longest));
}

double DR_Get_Max_Dist_To_Root(const Phylo_Tree& tree) {
  double farthest = 0.0;
  for (int tip = 0; tip < tree.n_taxa; ++tip) {
    farthest = std::max(farthest, tree.nodes[tip].dist_to_root);
  }
  return farthest;
}

void DR_Get_X_Coord(Tree_Draw& draw, const Phylo_Tree& tree) {
  // When no tip is away from the root, dividing by 1 avoids a division by zero.
  const double farthest = draw.max_dist_to_root > 0.0 ? draw.max_dist_to_root : 1.0;
  for (const Phylo_Node& node : tree.nodes) {
    // A node at distance 1 of at most 4 in a box of 423 gets 105, the fraction being dropped.
    draw.xcoord[node.num] = static_cast<int>(node.dist_to_root * draw.tree_box_width / farthest);
  }
}

// `top` is where the next tip's row begins.
void DR_Get_Y_Coord_Post(const Phylo_Node* a, const Phylo_Node* d, int& top, Tree_Draw& draw,
                         const Phylo_Tree& tree) {
  int& y = draw.ycoord[d->num];
  if (d->is_tip) {
    // The middle of the tip's row. With five tips on a height of 770, rows are 154 high and the
    // first tips stand at 77 and 231.
    y = top + draw.page_height / (2 * tree.n_taxa);
    top += draw.page_height / tree.n_taxa;
    return;
  }
  int sum = 0;
  for (const Phylo_Node* const next : d->v) {
    if (next == a) continue;
    // The child's y has to be known before it is summed. `top` is shared by the whole walk, so the
    // next tip continues where this subtree stopped.
    DR_Get_Y_Coord_Post(d, next, top, draw, tree);
    sum += draw.ycoord[next->num];
  }
  y = sum / 2;
}

void DR_Get_Y_Coord(Tree_Draw& draw, const Phylo_Tree& tree) {
  int top = 0;
  // Starting from one end towards the other covers just the far side, so two calls cover the tree.
  // The side of `rght` takes the first rows, and `top` carries on into the second call.
  DR_Get_Y_Coord_Post(tree.root_edge->left, tree.root_edge->rght, top, draw, tree);
  DR_Get_Y_Coord_Post(tree.root_edge->rght, tree.root_edge->left, top, draw, tree);
}

// A name as the text between the brackets of a string.
std::string Escape(const std::string& name) {
  std::string text;
  for (const char character : name) {
    // A bare bracket or backslash could end or alter a PostScript string; "a(b" is written as
    // "a\(b".
    if (character == '(' || character == ')' || character == '\\') text += '\\';
    text += character;
  }
  return text;
}

void DR_Print_Tree_Postscript_Pre(const Phylo_Node* a, const Phylo_Node* d, std::FILE* stream,
                                  const Tree_Draw& draw) {
  Sorrel_Fprintf(stream, "gsave\n");
  // From the parent, a line goes straight up or down to the child's row and then across to the
  // child.
  Sorrel_Fprintf(stream, "%d %d mt\n", draw.xcoord[a->num], draw.ycoord[a->num]);
  Sorrel_Fprintf(stream, "%d %d lt\n", draw.xcoord[a->num], draw.ycoord[d->num]);
  Sorrel_Fprintf(stream, "%d %d lt\n", draw.xcoord[d->num], draw.ycoord[d->num]);
  // The name starts at the current point, the end of the line just drawn. It has to come before
  // `stroke`, which clears that point.
  if (d->is_tip) Sorrel_Fprintf(stream, "(%s) show \n", Escape(d->name).c_str());
  Sorrel_Fprintf(stream, "stroke\n");
  Sorrel_Fprintf(stream, "grestore\n");
  if (d->is_tip) return;
  for (const Phylo_Node* const next : d->v) {
    if (next != a) DR_Print_Tree_Postscript_Pre(d, next, stream, draw);
  }
}

// The part of the tree on one side of the root.
void PrintHalf(const Phylo_Node* end, const Phylo_Node* otherEnd, std::FILE* stream,
               const Tree_Draw& draw) {
  Sorrel_Fprintf(stream, "%d %d mt\n", draw.xcoord[end->num], draw.ycoord[end->num]);
  // A tip at the end of the root edge has nothing behind it. Its line belongs to the one that
  // joins the halves, so just the name is left to write.
  if (end->is_tip) {
    Sorrel_Fprintf(stream, "(%s) show\n", Escape(end->name).c_str());
    return;
  }
  for (const Phylo_Node* const next : end->v) {
    if (next != otherEnd) DR_Print_Tree_Postscript_Pre(end, next, stream, draw);
  }
}

}  // namespace

std::unique_ptr<Tree_Draw> DR_Make_Tdraw_Struct(const Phylo_Tree& tree) {
  auto draw = std::make_unique<Tree_Draw>();
  // Coordinates are looked up by a node's number, so there is one entry for each item of `nodes`.
  draw->xcoord.resize(tree.nodes.size());
  draw->ycoord.resize(tree.nodes.size());
  return draw;
}

void DR_Init_Tdraw_Struct(Tree_Draw& draw) {
  // Pages are shifted by 50 in both directions, so this size reaches 560 and 820, the far edges of
  // the header's `clipbox`.
  draw.page_width = 510;
  draw.page_height = 770;
}

void DR_Print_Postscript_Header(int n_pages, std::FILE* stream) {
  if (stream == nullptr) {
    Sorrel_Printf("\n. Failed to open the postscript file.");
    Sorrel_Printf("\n. Did you forget the '--ps' option ?.");
    Warn_And_Exit("\n");
  }
  // In a format string "%%" gives one percent sign, so four of them make the two that these
  // comment lines begin with.
  Sorrel_Fprintf(stream,
                 "%%!PS-Adobe-3.0\n"
                 "%%%%DocumentFonts: Times-Roman Times-Roman\n"
                 "%%%%Creator: Sorrel\n"
                 "%%%%Title: tree\n"
                 "%%%%BeginFeature: *PageSize\n"
                 "a4\n"
                 "%%%%EndFeature\n"
                 "%%%%EndComments\n"
                 "%%%%Pages: %d\n",
                 n_pages);
  // The definitions and the font that the pages rely on: `mt`, `lt` and `clipbox` are used there
  // by name.
  Sorrel_Fprintf(stream,
                 "/lt {lineto} bind def\n"
                 "/mt {moveto} bind def\n"
                 "/sc {setrgbcolor} bind def\n"
                 "/clipbox\n"
                 "{\n"
                 "newpath\n"
                 "40 40 moveto\n"
                 "560 40 lineto\n"
                 "560 820 lineto\n"
                 "40 820 lineto\n"
                 "40 40 lineto\n"
                 "closepath\n"
                 "clip\n"
                 "} bind def\n"
                 "/Times-Roman findfont\n"
                 "12 scalefont\n"
                 "setfont\n");
}

void DR_Print_Postscript_EOF(std::FILE* stream) {
  Sorrel_Fprintf(stream, "%%%%Trailer\n");
  Sorrel_Fprintf(stream, "%%%%EOF\n");
}

void DR_Get_Tree_Coord(Phylo_Tree& tree) {
  // Kept for later drawings of the same tree; its values are computed afresh each time.
  if (!tree.draw_info) tree.draw_info = DR_Make_Tdraw_Struct(tree);
  Tree_Draw& draw = *tree.draw_info;
  // The page size has to be set before the box width, which is taken from it.
  DR_Init_Tdraw_Struct(draw);
  draw.tree_box_width = DR_Get_Tree_Box_Width(draw, tree);
  if (tree.root_node) {
    // The root edge may have another length by now, so the shares of an existing root are renewed.
    // Add_Root does this itself.
    Update_Root_Pos(tree);
  } else {
    Sorrel_Printf("\n. Adding root before rendering the tree.");
    Add_Root(tree.edges.data(), tree);
  }
  // Needs the root's shares from above, and supplies the distances that the largest one and the x
  // coordinates are computed from.
  Dist_To_Root(tree.root_node.get(), tree);
  draw.max_dist_to_root = DR_Get_Max_Dist_To_Root(tree);
  DR_Get_X_Coord(draw, tree);
  DR_Get_Y_Coord(draw, tree);
}

void DR_Print_Tree_Postscript(int page, std::FILE* stream, Phylo_Tree& tree) {
  // Has to come before the root is read, since it may be created here.
  DR_Get_Tree_Coord(tree);
  const Tree_Draw& draw = *tree.draw_info;
  const Phylo_Node* const r0 = tree.root_node->v[0];
  const Phylo_Node* const r1 = tree.root_node->v[1];
  Sorrel_Fprintf(stream, "%%%%Page: %d %d\n", page, page);
  Sorrel_Fprintf(stream, "clipbox\nstroke\n50 50 translate\nnewpath\n");
  Sorrel_Fprintf(stream, "%d %d mt\n", draw.xcoord[r0->num], draw.ycoord[r0->num]);
  // The root's line: from one end back to x 0, along to the row of the other end, and out to it.
  Sorrel_Fprintf(stream, "%d %d lt\n", 0, draw.ycoord[r0->num]);
  Sorrel_Fprintf(stream, "%d %d lt\n", 0, draw.ycoord[r1->num]);
  Sorrel_Fprintf(stream, "%d %d lt\n", draw.xcoord[r1->num], draw.ycoord[r1->num]);
  Sorrel_Fprintf(stream, "stroke\n");
  PrintHalf(r0, r1, stream, draw);
  PrintHalf(r1, r0, stream, draw);
  Sorrel_Fprintf(stream, "closepath\nstroke\nshowpage\n");
}

void Add_Root(Phylo_Edge* edge, Phylo_Tree& tree) {
  Sorrel_Printf("\n. Add root on edge %d left = %d right = %d", edge->num, edge->left->num,
                edge->rght->num);
  tree.root_edge = edge;
  tree.root_node = std::make_unique<Phylo_Node>();
  Phylo_Node& root = *tree.root_node;
  // One past the last index in `nodes`, so it doesn't clash with the number of a node there.
  root.num = static_cast<int>(tree.nodes.size());
  // The root refers to the two ends, but their own slots still lead to each other through the
  // edge. Walks over the tree therefore don't meet the root.
  root.v = {edge->left, edge->rght, nullptr};
  root.b = {edge, edge, nullptr};
  // Storing the middle here makes the choice explicit, where Update_Root_Pos would just assume it.
  if (tree.root_pos <= -1.0) {
    tree.root_pos = 0.5;
  } else if (std::abs(tree.root_pos) < 1e-6) {
    Sorrel_Printf("\n. WARNING: you put the root at a weird position...");
  }
  Update_Root_Pos(tree);
  // `root_edge` must be set by now, as it is what stops each walk at its own side. This also
  // replaces `anc` pointers to an earlier root, which is destroyed when the new one is assigned.
  for (Phylo_Node* const end : {edge->left, edge->rght}) Update_Ancestors(&root, end, tree);
}

}  // namespace sorrel
