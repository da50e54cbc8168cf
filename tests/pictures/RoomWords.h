#pragma once
#include <string>

// Finds words that hang in the room, and that one has to read or press now, but can't: a card or a bar lies over a part
// of them, the screen's edge cuts them, or something that stands close before them. A line each.
//
// Names, speech, prompts and plates over things follow the eye, so they have to keep clear of everything. A sign keeps
// its spot: the bars may lie over it, but not what can fold, the map and the task.
std::string RoomWordFaults();
