/*
 * Opens and saves through the document's first view, which does the reading and writing; name and
 * state change after that has worked.
 */
#include "ormolu/application/document.hpp"

#include "ormolu/application/view.hpp"

namespace ormolu {

wxIMPLEMENT_DYNAMIC_CLASS(TDocument, wxDocument);

bool TDocument::OnOpenDocument(const wxString& filename) {
  auto* const view = wxStaticCast(GetFirstView(), TView);
  if (!view->ReadTrees(filename)) return false;
  SetFilename(filename, true);
  Modify(false);
  UpdateAllViews();
  view->Activate(true);
  return true;
}

bool TDocument::OnSaveDocument(const wxString& filename) {
  // After a failure the document still counts as modified.
  if (!wxStaticCast(GetFirstView(), TView)->WriteTrees(filename)) return false;
  Modify(false);
  SetDocumentSaved(true);  // the next Save needn't ask for a name
  return true;
}

}  // namespace ormolu
