#include "ormolu/application/printout.hpp"

namespace ormolu {

// The page is laid out in points. The preview has fewer pixels than the printer.
bool wxOrmPrintout::OnPrintPage(int /*page*/) {
  constexpr double kPointsPerInch = 72, kMillimetresPerInch = 25.4;
  wxDC* const dc = GetDC();
  if (dc == nullptr) return false;
  wxSize millimetres, resolution, pixels;
  GetPageSizeMM(&millimetres.x, &millimetres.y);
  GetPPIPrinter(&resolution.x, &resolution.y);
  GetPageSizePixels(&pixels.x, &pixels.y);
  if (pixels.x <= 0) return false;
  const double scale = resolution.x / kPointsPerInch * dc->GetSize().x / pixels.x;
  dc->SetUserScale(scale, scale);
  view_->DrawPicture(*dc, {static_cast<int>(millimetres.x * kPointsPerInch / kMillimetresPerInch),
                           static_cast<int>(millimetres.y * kPointsPerInch / kMillimetresPerInch)});
  return true;
}

}  // namespace ormolu
