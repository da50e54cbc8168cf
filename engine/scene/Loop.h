#pragma once
#include <memory>

#include "base/Event.h"
#include "engine/scene/Component.h"

// The order of a frame, and where the parts of the engine join it:
//   input, results of workers, network, [steps: OnStep, step], settle, OnStart, OnFrame, routines and tasks,
//   animate, OnLateFrame, beforeCanvases, layout, draw, end-of-frame routines, removal of what was destroyed.
struct Loop {
  Event<> input, network;
  Event<> step;     // after the OnStep of all components
  Event<> settle;   // after the steps of a frame, also if there were none
  Event<> animate;  // tweens, then animators write their poses
  Event<> beforeCanvases, layout, draw;
  Event<> scenes;  // between two frames: scenes change here

  static Loop& Now();
  static void Frame(double realDelta);

  // The time game bodies moved last and what is left until the next step, for smooth poses between steps.
  float stepRest = 0;
};

// Components by the handler that the loop calls, earlier ones first.
class FrameList {
 public:
  enum Kind { Frames, LateFrames, Steps };
  explicit FrameList(Kind kind) : kind_(kind) {}
  void Add(Component& component);
  void Remove(Component& component);
  template <class F>
  void Run(F call);

  static void Join(Component& component);  // awake: starts, then is called each frame
  static void Leave(Component& component);
  static void Rest(Component& component);
  static void Wake(Component& component);
  static void RunStarts();
  static void RunKind(Kind kind);

 private:
  static void RunLate(FrameList& list);
  struct Group {
    int order;
    std::vector<Component*> members;
    bool gaps = false;
  };
  size_t Find(int order) const;
  Kind kind_;
  std::vector<std::unique_ptr<Group>> groups_;
};

// Keeps what ends with this frame: destroyed objects, and the memory of objects that were destroyed at once.
namespace Graveyard {
void Bury(Own<Object> memory);
void EndLater(Node& node);
void EndLater(Component& component);
void Sweep();
}  // namespace Graveyard
