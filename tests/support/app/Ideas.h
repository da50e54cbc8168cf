#pragma once
#include "app/making/templates/QueltRecipes.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/scene/Node.h"

// Takes an idea in its window, as somebody does who edits the scene. The window stays open, and says what to do next.
// False: it couldn't be made.
template <class Who>
bool ChooseIdea(Who& who, const std::string& id) {
  Quelt::Creator::QueltRecipes::Open();
  who.stage.Run(0.6);
  Node& idea = who.stage.Find("Idea_" + id);
  if (ScrollView* list = idea.Above<ScrollView>()) list->Show(*idea.Get<Box>());  // phones show a few at a time
  who.stage.Click(idea);
  const Node& window = who.stage.Find("QueltRecipesUI");
  return who.Until([&] { return window.Find("common.done") != nullptr; }, 60) && window.Find("check.go");
}

// The same, and goes on in the scene.
template <class Who>
bool MakeIdea(Who& who, const std::string& id) {
  const bool worked = ChooseIdea(who, id);
  Quelt::Creator::QueltRecipes::Close();
  who.stage.Run(1);
  return worked;
}
