#pragma once
class Backend;

void AddPages(Backend& backend);  // the block programs of scenes
