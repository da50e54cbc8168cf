/*
 * Declares the call that hooks the space into the program's start.
 */
#pragma once

class Start;

void StartSpace(Start& start);
