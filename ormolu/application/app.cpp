#include "ormolu/application/app.hpp"

#include <array>
#include <clocale>

#include <wx/filename.h>
#include <wx/image.h>

#include "ormolu/application/document.hpp"
#include "ormolu/application/main_frame.hpp"
#include "ormolu/application/view.hpp"

namespace ormolu {
namespace {

struct FileType {
  const char *description, *filter, *extension;
};

constexpr auto kFileTypes = std::to_array<FileType>({
    {"NEXUS tree file", "*.tre", "tre"},
    {"NEXUS tree file", "*.trees", "trees"},
    {"NEXUS file", "*.nex", "nex"},
    {"TreeBASE", "*.acgi", "acgi"},
    {"Kestrel consensus", "*.con", "con"},
    {"Kestrel tree file", "*.t", "t"},
    {"CLUSTALX tree", "*.ph", "ph"},
    {"CLUSTALX bootstrap tree", "*.phb", "phb"},
    {"CLUSTALX guide tree", "*.dnd", "dnd"},
    {"PHYLIP tree", "*.*", ""},
    {"Any document", "*", ""},
});

// The toolkit decodes the command line as the locale says, but takes names of files for UTF-8.
wxString FileNamed(const wxString& argument) {
  const wxString name(argument.mb_str(wxConvLocal), wxConvFile);
  return name.empty() ? argument : name;
}

}  // namespace

bool MyApp::OnInit() {
  std::setlocale(LC_NUMERIC, "C");        // the toolkit took over the user's, who may write 0,5
  wxImage::AddHandler(new wxPNGHandler);  // pictures on the clipboard
  m_docManager = std::make_unique<wxDocManager>();
  for (const FileType& type : kFileTypes) {
    // The manager owns it.
    new wxDocTemplate(m_docManager.get(), type.description, type.filter, "", type.extension,
                      "Tree Doc", "Tree View", wxCLASSINFO(TDocument), wxCLASSINFO(TView));
  }
  auto* const frame = new MyFrame(m_docManager.get());
  SetTopWindow(frame);
  if (argc > 1) OpenOnceShown(frame, FileNamed(argv[1]));
  frame->Show();
  return true;
}

// A window manager puts a new window in front and gives it the keys. The file's window must be the
// newer one, and the main window is shown only after the window manager has answered.
void MyApp::OpenOnceShown(wxFrame* frame, const wxString& name) {
  frame->Bind(wxEVT_SHOW, [this, name, isOpened = false](wxShowEvent& event) mutable {
    event.Skip();
    if (isOpened) return;
    isOpened = true;
    CallAfter([this, name] {
      wxFileName file(name);
      file.MakeAbsolute();  // saving starts in its folder
      m_docManager->CreateDocument(file.GetFullPath(), wxDOC_SILENT);
    });
  });
}

int MyApp::OnExit() {
  m_docManager.reset();
  return wxApp::OnExit();
}

}  // namespace ormolu
