#pragma once
#include "base/Event.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "engine/scene/Node.h"

class Animator;

// A reaction that people can choose: what the body does, its name and its picture.
struct InteractionAnimation {
  int32_t animID = 0;  // as the animator's "Status"
  std::string animName, animImage;
};

// The reactions of a room; the first four are offered.
class InteractionSaver final : public Component {
 public:
  static inline Only<InteractionSaver> instance;
  std::vector<InteractionAnimation> SavedAnimationList;
  void OnCreate() override;
};

// Lets the person who plays here wave, clap and so on, for all to see.
class InteractionsManager final : public Component {
 public:
  static constexpr float Pause = 0.5f;  // seconds from the choice to the movement
  static inline Only<InteractionsManager> instance;
  static inline PerRun<Event<int32_t>> ReactionPlayed;
  static InteractionsManager* Mine();

  Ref<Node> interactionUI;  // the wheel
  Ref<Animator> myAnim;
  bool isActive = false;  // the wheel is open

  void PlayReaction(int32_t number);
  void CloseWheel();
  void setInverseActiveStatus();
  void setInteractionManagerActive(bool active);
  void clearInteractions();

  void OnCreate() override;
  void OnStart() override;

 private:
  Routine Begin(int32_t number);
};
