#pragma once

// `./run --hub`: leads headsets from the terminal, with no window but the one that shows what somebody sees.
namespace HubProgram {

int Run();

}  // namespace HubProgram
