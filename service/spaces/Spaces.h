#pragma once
class Backend;

void AddSpaces(Backend& backend);    // spaces and their rights
void AddScenes(Backend& backend);    // the scenes of a space
void AddElements(Backend& backend);  // what stands in a scene
