#pragma once

namespace Quelt::Interactables {
// Hot plate, thermometer, stopwatch, protective wear, and the places where glasses settle.
void BuildInstruments();  // when the program is loaded
void StartInstruments();  // after the first scene
}  // namespace Quelt::Interactables
