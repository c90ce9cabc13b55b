#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

Status CompressData();  // fills compressedData and the extents of the divisions

}  // namespace kestrel
