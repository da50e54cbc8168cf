/*
 * Declares the step that makes the home scene known at the start.
 */
#pragma once
class Start;

void StartHome(Start& start);
