#pragma once

#include <wx/docview.h>

namespace ormolu {

// A tree file. Its view holds the trees.
class TDocument : public wxDocument {
 public:
  bool OnSaveDocument(const wxString& filename) override;
  bool OnOpenDocument(const wxString& filename) override;

  wxDECLARE_DYNAMIC_CLASS(TDocument);
};

}  // namespace ormolu
