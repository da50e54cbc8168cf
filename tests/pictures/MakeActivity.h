#pragma once
#include "app/making/templates/QueltRecipes.h"
#include "tests/support/app/Visitor.h"

// Chooses an idea in its window, as somebody does who edits the scene.
inline void MakeActivity(Visitor& who, const std::string& id) {
  using Quelt::Creator::QueltRecipes;
  QueltRecipes::Open();
  who.Run(0.6);
  who.stage.Click("Idea_" + id);
  Node& window = who.stage.Find("QueltRecipesUI");
  who.Until([&] { return window.Find("check.go"); });
  QueltRecipes::Close();
  who.Run(1);
}
