#pragma once

namespace kestrel {

void SetUpMoveTypes();  // fills moveTypes; called once at the start

}  // namespace kestrel
