#pragma once

#include <wx/dialog.h>
#include <wx/radiobox.h>

namespace ormolu {

// Asks how to order the subtrees. The choices stand in the order of SubtreeOrder.
class TreeOrderDlg : public wxDialog {
 public:
  explicit TreeOrderDlg(wxWindow* parent);
  int GetTreeOrder() const { return radio_buttons->GetSelection(); }
  void SetTreeOrder(int i) { radio_buttons->SetSelection(i); }

 private:
  wxRadioBox* radio_buttons;
};

}  // namespace ormolu
