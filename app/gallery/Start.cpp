/*
 * Registers the gallery's scene under its name before the first scene begins.
 */
#include "app/gallery/Gallery.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using Quelt::UI::Gallery;

void StartGallery(Start& start) {
  start.BeforeFirstScene([] { Scenes::Add(std::string(Gallery::SceneName), Gallery::BuildScene); });
}
