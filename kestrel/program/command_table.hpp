#pragma once

namespace kestrel {

void SetUpParms();  // lends the command tables to the parser

}  // namespace kestrel
