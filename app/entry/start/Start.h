/*
 * Declares the step that sets up signing in at the start.
 */
#pragma once
class Start;

void StartSigningIn(Start& start);
