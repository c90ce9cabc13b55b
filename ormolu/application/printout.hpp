#pragma once

#include <wx/docview.h>

#include "ormolu/application/view.hpp"

namespace ormolu {

// Prints the tree on one page.
class wxOrmPrintout : public wxDocPrintout {
 public:
  wxOrmPrintout(TView* view, const wxString& title) : wxDocPrintout(view, title), view_(view) {}
  bool OnPrintPage(int page) override;

 private:
  TView* view_;
};

}  // namespace ormolu
