#pragma once
#include <set>

#include "app/space/elements/scene/SceneMaker.h"
#include "tests/support/app/RoomsTest.h"

// A room with a small furnished space: words "11", a lamp "12" and a picture "13".
struct ElementsTest : RoomsTest {
  Ref<SceneMaker> maker;

  static TP Level();
  void OpenWorld();
  void Furnish(TP level = Level());
  std::set<std::string> Ids();  // of the elements that stand here, each once
  // A box before the eyes of somebody who stands there. Answers its body.
  Node& PutBeforeEyes(Node& thing, Vector3 place = {0, 1.5f, 1.5f}, float size = 0.4f);
  // Places one as the client does that was here first, and gives the number of its view.
  int32_t PlaceAs(Guest& other, const char* prefab, const char* id, float x);
};
