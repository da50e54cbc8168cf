#include "app/space/elements/ElementTemplates.h"
#include "app/space/elements/ElementText.h"
#include "app/space/looks/TextSystem.h"
#include "engine/scene/Program.h"

void StartSpaceLooks(Start& start) {
  start.Loaded([] {
    ElementTemplates::Add("TextPrefab", [](Node& root) {
      ElementText::Build(root);
      root.Add<TextSystem>();
    });
  });
}
