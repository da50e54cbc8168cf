/*
 * Declares the start-up call; Start is only named, as a reference allows.
 */
#pragma once
class Start;

void StartBundles(Start& start);
