/*
 * Lays out the dialog, with the choices above a row of OK and Cancel; their standard ids let the
 * toolkit close it without a handler.
 */
#include "ormolu/application/order_dialog.hpp"

#include <array>

#include <wx/button.h>
#include <wx/sizer.h>

namespace ormolu {

TreeOrderDlg::TreeOrderDlg(wxWindow* parent)
    : wxDialog(parent, wxID_ANY, "Tree Order", wxDefaultPosition, wxSize(185, 185)) {
  // The position is the number that GetTreeOrder returns: Alphabetical is 1, and inserting a
  // choice renumbers those behind it.
  const std::array<wxString, 4> choices = {"Default", "Alphabetical", "\"Ladderise\" left",
                                           "\"Ladderise\" right"};
  radio_buttons = new wxRadioBox(this, wxID_ANY, "Order", wxDefaultPosition, wxDefaultSize,
                                 static_cast<int>(choices.size()), choices.data(), 1);
  auto* const ok = new wxButton(this, wxID_OK, "OK");
  ok->SetDefault();
  auto* const buttons = new wxBoxSizer(wxHORIZONTAL);
  buttons->Add(ok, 0, wxALL, 10);
  buttons->Add(new wxButton(this, wxID_CANCEL, "Cancel"), 0, wxALL, 10);

  auto* const rows = new wxBoxSizer(wxVERTICAL);
  rows->Add(radio_buttons, 0, wxALIGN_CENTRE);
  rows->Add(buttons, 0, wxALIGN_CENTRE);
  // Fits the dialog to its rows, whatever size was given above.
  SetSizerAndFit(rows);
}

}  // namespace ormolu
