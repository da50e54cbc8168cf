#pragma once
#include "engine/render/Renderer.h"

class Camera;

// Who stands right before the view would fill the picture, and below the window that hides a head one would see a body
// without it: the view doesn't see them.
class PeopleBefore {
 public:
  static void Add(Node& person);                             // who is no player, but may stand there as well
  static const std::vector<Node*>& All();                    // everybody but who plays here
  static Vector3 BodyNear(const Node& person, Vector3 eye);  // the part of a standing person that is nearest to it

  // `between`: up to how many metres from the eye they are before what it looks at.
  void Hide(const Node& eye, float between);
  void HideBehindWindow(const Camera& view);
  void Show() { hidden_.clear(); }

 private:
  bool Hides(const Node& person) const;
  void Set(Node& person, bool hidden);
  struct Hidden {
    Ref<Node> person;
    std::vector<Renderer::Hide> parts;
  };
  std::vector<Hidden> hidden_;
};
