#include "ormolu/application/printout.hpp"

namespace ormolu {
namespace {

int ToPoints(int millimetres) { return static_cast<int>(millimetres * 72.0 / 25.4); }

}  // namespace

// The page is laid out in points. The preview has fewer pixels than the printer.
bool wxOrmPrintout::OnPrintPage(int /*page*/) {
  wxDC* const dc = GetDC();
  if (dc == nullptr) return false;
  wxSize millimetres, resolution, pixels;
  GetPageSizeMM(&millimetres.x, &millimetres.y);
  GetPPIPrinter(&resolution.x, &resolution.y);
  GetPageSizePixels(&pixels.x, &pixels.y);
  if (pixels.x <= 0) return false;
  const double scale = resolution.x / 72.0 * dc->GetSize().x / pixels.x;
  dc->SetUserScale(scale, scale);

  wxSize points(ToPoints(millimetres.x), ToPoints(millimetres.y));
  // The toolkit moves a landscape page to the right, by what the margins at the head and the foot
  // of the paper differ: 22.3 points for A4 and Letter. The labels there mustn't be cut off.
  if (points.x > points.y) points.x -= 23;
  view_->DrawPicture(*dc, points);
  return true;
}

}  // namespace ormolu
