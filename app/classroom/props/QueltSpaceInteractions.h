#pragma once
#include <functional>

#include "app/network/NetView.h"
#include "engine/render/Renderer.h"

class Body;
class QueltSceneProp;

// What a walk through a ready-made space has found so far.
struct SpaceWalk {
  Scene& scene;
  std::vector<Node*> shared;  // they need a number by which the whole room knows them
  std::vector<MeshRenderer*> rims, backboards;
  std::vector<Node*> kitPieces;
  int pictures = 0, films = 0, toys = 0;
};

// Makes things of a ready-made space usable, once the space stands: films, pictures, balls, hoops, web pages. Every
// device walks through it in the same way, so that nothing has to be stored. Features add what they look for:
//
//   QueltSpaceInteractions::Add({"bowling", 40, &FindBowlingBalls});
class QueltSpaceInteractions {
 public:
  struct Row {
    std::string name;
    int rank;  // the lowest looks first, and may claim things that others would take
    void (*find)(Node& root, SpaceWalk& walk);
    void (*finish)(SpaceWalk& walk) = nullptr;  // once all have looked everywhere, before numbers are given
  };
  static void Add(Row row);
  static void AddOwn();
  static void Install(Scene& scene);

  static QueltSceneProp& Prop(Node& node);
  static bool IsLooseBall(const Body& body);
  static void FitRealBall(Body& body);

 private:
  static void GiveViews(SpaceWalk& walk);
};
