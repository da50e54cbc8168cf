#pragma once
class Start;

// From the click on a space to its room, and the way back.
void StartEntering(Start& start);
