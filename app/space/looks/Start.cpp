/*
 * Registers the "TextPrefab" template through a Loaded callback: the words are built first, then
 * TextSystem joins them.
 */
#include "app/space/elements/ElementTemplates.h"
#include "app/space/looks/TextSystem.h"
#include "app/space/nodes/ElementText.h"
#include "engine/scene/Program.h"

void StartSpaceLooks(Start& start) {
  start.Loaded([] {
    ElementTemplates::Add("TextPrefab", [](Node& root) {
      ElementText::Build(root);
      root.Add<TextSystem>();
    });
  });
}
