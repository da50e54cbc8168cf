#pragma once
class Backend;

void AddPages(Backend& backend);   // the block programs of scenes
void AddEvents(Backend& backend);  // what came before them
