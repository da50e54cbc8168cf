#pragma once
#include <string>

// Finds words on the screen that a picture shows in passing: those that are cut, that leave the screen, that a card
// covers in part, or that stand there in the other language. Also windows with two main buttons, what is said twice,
// edges that nearly meet, what has no room in its row, and words in the room that can't be read. A line each.
std::string WordFaults();

// Only what stands there in the other language.
std::string OldWords();
