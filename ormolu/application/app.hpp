#pragma once

#include <memory>

#include <wx/app.h>
#include <wx/docview.h>
#include <wx/frame.h>

namespace ormolu {

// Opens the file that its first argument names.
class MyApp : public wxApp {
 public:
  bool OnInit() override;
  int OnExit() override;

 private:
  void OpenOnceShown(wxFrame* frame, const wxString& name);

  std::unique_ptr<wxDocManager> m_docManager;
};

}  // namespace ormolu
