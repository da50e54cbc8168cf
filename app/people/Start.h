#pragma once
class Start;

// Who is in a room.
void StartPeople(Start& start);
