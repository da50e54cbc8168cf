/*
 * Declares the step that ties the rooms to the program's start.
 */
#pragma once
class Start;

void StartRooms(Start& start);
