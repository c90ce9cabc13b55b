/*
 * Declares the arrays without their lengths, so an includer can't use sizeof on them and has to
 * take the number of strings from the first string of each picture.
 */
#pragma once

namespace ormolu {

// The pictures of the tools, as X pixmaps.
extern const char* const copy_xpm[];
extern const char* const paste_xpm[];
extern const char* const print_preview_xpm[];
extern const char* const print_xpm[];
extern const char* const previous_xpm[];
extern const char* const next_xpm[];
extern const char* const slanttree_xpm[];
extern const char* const rectangletree_xpm[];
extern const char* const phylogram_xpm[];
extern const char* const internal_xpm[];
extern const char* const zoomin_xpm[];
extern const char* const zoomout_xpm[];

}  // namespace ormolu
