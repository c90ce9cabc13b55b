#pragma once

#include <wx/docview.h>

namespace ormolu {

// The window that is there without any document. It opens what is dropped on it.
class MyFrame : public wxDocParentFrame {
 public:
  explicit MyFrame(wxDocManager* manager);

 private:
  void OnAbout(wxCommandEvent& event);
};

}  // namespace ormolu
