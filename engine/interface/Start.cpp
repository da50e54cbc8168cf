/*
 * Registers the interface's work with the program: a text lookup for nodes once loaded, then,
 * before the first scene, the updates of events and layout on the loop, and HookUpCanvases.
 */
#include "engine/interface/canvas/EventSystem.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/canvas/WordsOf.h"
#include "engine/interface/graphics/CanvasPicture.h"
#include "engine/interface/graphics/Label.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Program.h"

void StartEngineInterface(Start& start) {
  start.Loaded([] {
    wordsOf = [](const Node& node) {
      const Label* label = node.Get<Label>();
      // A node without a label gives an empty string.
      return label ? label->text() : std::string();
    };
  });
  start.BeforeFirstScene([] {
    Loop::Now().input.Listen(Action<>(&EventSystem::Update));  // the devices have reported by then
    Loop::Now().layout.Listen(Action<>(&Layout::Update));
  });
  start.BeforeFirstScene(HookUpCanvases);
}
