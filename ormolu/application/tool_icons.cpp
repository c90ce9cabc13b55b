/*
 * Holds small pictures as text in the X pixmap format, so they are part of the program and need no
 * files at run time. In each array the first string gives width, height, number of colours and
 * characters per pixel; the colour lines follow, then the rows from top to bottom. A reader gets
 * only a pointer, so these numbers alone tell it how many strings to read. The header's extern
 * declarations give these constants external linkage, which const arrays otherwise lack.
 */
#include "ormolu/application/tool_icons.hpp"

// clang-format off: a row of a picture has a line of its own
namespace ormolu {

// The numbers 16 16 4 1 call for 4 colour lines and 16 rows, with the header 21 strings. Each row
// must have 16 characters. A blank has the colour None, so the background shows through around the
// two sheets.
const char* const copy_xpm[] = {"16 16 4 1",        "  c None",         "# c #000000",
                                "o c #ffffff",      "b c #3465a4",      "                ",
                                " #########      ", " #ooooooo#      ", " #obbbbbo#      ",
                                " #ooo#########  ", " #obb#ooooooo#  ", " #ooo#obbbbbo#  ",
                                " #obb#ooooooo#  ", " #ooo#obbbbbo#  ", " #obb#ooooooo#  ",
                                " #ooo#obbbbbo#  ", " #####ooooooo#  ", "     #obbbbbo#  ",
                                "     #ooooooo#  ", "     #########  ", "                "};

// Six colours and 16 rows make 23 strings. A letter has a meaning only within its own array, where
// a colour line must define it; here t is the board behind the sheet.
const char* const paste_xpm[] = {
    "16 16 6 1",        "  c None",         "# c #000000",      "g c #babdb6",
    "t c #c17d11",      "o c #ffffff",      "b c #3465a4",      "     ######     ",
    " #####gggg##### ", " #ttt#gggg#ttt# ", " #ttt######ttt# ", " #tttttttttttt# ",
    " #t##########t# ", " #t#oooooooo#t# ", " #t#obbbbbbo#t# ", " #t#oooooooo#t# ",
    " #t#obbbbbbo#t# ", " #t#oooooooo#t# ", " #t#obbbbbbo#t# ", " #t#oooooooo#t# ",
    " #t##########t# ", " #tttttttttttt# ", " ############## "};

// Colour lines may come in any order, as here, where # stands before the blank. The sheet starts
// in the first row and column, which leaves the right and the bottom to the lens.
const char* const print_preview_xpm[] = {
    "16 16 6 1",        "# c #000000",      "  c None",         "o c #ffffff",
    "b c #3465a4",      "c c #d3e6f8",      "y c #4e9a06",      "###########     ",
    "#ooooooooo#     ", "#obbbbbbbo#     ", "#ooooooooo#     ", "#obbbbbb#o#     ",
    "#ooooo##c##     ", "#obbb#ccccc#    ", "#oooo#ccccc#    ", "#obb#ccccccc#   ",
    "#oooo#ccccc#    ", "#obbb#ccccc#    ", "#ooooo##c##yy   ", "#ooooooo#o# yy  ",
    "###########  yy ", "              yy", "                "};

// Only 15 rows high, so there are 1 + 6 + 15 = 22 strings. A sixteenth row would stay unread
// unless the header changed too.
const char* const print_xpm[] = {
    "16 15 6 1",        "  c None",         "# c #000000",      "o c #ffffff",
    "d c #555753",      "g c #babdb6",      "y c #4e9a06",      "    ########    ",
    "    #oooooo#    ", "    #oddddo#    ", "    #oooooo#    ", "    #oddddo#    ",
    " ############## ", " #gggggggggggg# ", " #gggggggggyyg# ", " #gggggggggggg# ",
    " #gg########gg# ", " ####oooooo#### ", "    #oddddo#    ", "    #oddddo#    ",
    "    #oooooo#    ", "    ########    "};

// The rows grow from 1 to 7 pixels and shrink again, all ending in column 10, counted from 0, so
// the arrow points left.
const char* const previous_xpm[] = {
    "16 16 2 1",        "  c None",         "# c #000000",      "                ",
    "          #     ", "         ##     ", "        ###     ", "       ####     ",
    "      #####     ", "     ######     ", "    #######     ", "    #######     ",
    "     ######     ", "      #####     ", "       ####     ", "        ###     ",
    "         ##     ", "          #     ", "                "};

// The mirror image of previous_xpm: column x there is column 15 - x here, so 4 to 10 become 11 to
// 5. Change both arrows together to keep them a pair.
const char* const next_xpm[] = {
    "16 16 2 1",        "  c None",         "# c #000000",      "                ",
    "     #          ", "     ##         ", "     ###        ", "     ####       ",
    "     #####      ", "     ######     ", "     #######    ", "     #######    ",
    "     ######     ", "     #####      ", "     ####       ", "     ###        ",
    "     ##         ", "     #          ", "                "};

// Each line moves two pixels sideways per row, which gives an even slant. The root is at the left
// in the ninth row, and the three leaves end at the right in rows 2, 9 and 16.
const char* const slanttree_xpm[] = {
    "16 16 2 1",        "  c None",         "# c #000000",      "                ",
    "              # ", "            ##  ", "          ##    ", "        ##      ",
    "      ###       ", "    ##   ##     ", "  ##       ##   ", " #           ## ",
    "  ##            ", "    ##          ", "      ##        ", "        ##      ",
    "          ##    ", "            ##  ", "              # "};

// All three leaves end in column 14, counted from 0, because a cladogram shows no lengths.
const char* const rectangletree_xpm[] = {
    "16 16 2 1",        "  c None",         "# c #000000",      "                ",
    "        ####### ", "        #       ", "        #       ", "    #####       ",
    "    #   #       ", "    #   #       ", "    #   ####### ", " ####           ",
    "    #           ", "    #           ", "    #           ", "    #           ",
    "    ########### ", "                ", "                "};

// Differs from rectangletree_xpm only in where the leaves end: in columns 14, 11 and 9, which
// tells the two tools apart.
const char* const phylogram_xpm[] = {
    "16 16 2 1",        "  c None",         "# c #000000",      "                ",
    "        ####### ", "        #       ", "        #       ", "    #####       ",
    "    #   #       ", "    #   #       ", "    #   ####    ", " ####           ",
    "    #           ", "    #           ", "    #           ", "    #           ",
    "    ######      ", "                ", "                "};

// The one picture here of 24 by 24 pixels. The red pixels form the number 95, each digit 4 wide
// and 7 high, in a space the black branches leave free.
const char* const internal_xpm[] = {"24 24 3 1",
                                    "  c None",
                                    "# c #000000",
                                    "r c #cc0000",
                                    "                        ",
                                    "                        ",
                                    "           ############ ",
                                    "           #            ",
                                    "           #            ",
                                    "     #######            ",
                                    "     #     #            ",
                                    "     #     #            ",
                                    "     #     ############ ",
                                    "     #                  ",
                                    "     #                  ",
                                    "     #   rrrr  rrrr     ",
                                    "     #   r  r  r        ",
                                    " #####   r  r  r        ",
                                    "     #   rrrr  rrrr     ",
                                    "     #      r     r     ",
                                    "     #      r     r     ",
                                    "     #   rrrr  rrrr     ",
                                    "     #                  ",
                                    "     #                  ",
                                    "     #                  ",
                                    "     ################## ",
                                    "                        ",
                                    "                        "};

// The lens is filled with c, so unlike the blanks around it, it hides the background. The plus is
// 5 by 5 pixels.
const char* const zoomin_xpm[] = {
    "16 16 6 1",        "  c None",         "# c #000000",      "c c #d3e6f8",
    "o c #ffffff",      "b c #3465a4",      "y c #4e9a06",      "                ",
    "    #####       ", "  ##ccccc##     ", "  #coccccc#     ", " #coccbcccc#    ",
    " #ccccbcccc#    ", " #ccbbbbbcc#    ", " #ccccbcccc#    ", " #ccccbcccc#    ",
    "  #ccccccc#     ", "  ##ccccc#yy    ", "    #####  yy   ", "            yy  ",
    "             yy ", "              yy", "                "};

// The same as zoomin_xpm but for the 4 pixels of the plus in rows 5, 6, 8 and 9. Changes to the
// lens or its handle belong in both.
const char* const zoomout_xpm[] = {
    "16 16 6 1",        "  c None",         "# c #000000",      "c c #d3e6f8",
    "o c #ffffff",      "b c #3465a4",      "y c #4e9a06",      "                ",
    "    #####       ", "  ##ccccc##     ", "  #coccccc#     ", " #coccccccc#    ",
    " #ccccccccc#    ", " #ccbbbbbcc#    ", " #ccccccccc#    ", " #ccccccccc#    ",
    "  #ccccccc#     ", "  ##ccccc#yy    ", "    #####  yy   ", "            yy  ",
    "             yy ", "              yy", "                "};

}  // namespace ormolu
