#pragma once
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/space/elements/ElementReach.h"
#include "engine/physics/WorldPointer.h"

class WorldClickPrompt;

// Tells those who listen to a thing of the space that somebody on this device clicked it or points at it. All of them
// share one: `Acquire` it, listen, and `Release` it. On computers and phones it also offers a prompt to who stands
// near.
class WorldPointerListener final : public Component, public PointerTarget, public WorldClickable {
 public:
  static constexpr float Reach = ElementReach::Usual;  // metres, unless the thing's makers chose others
  static WorldPointerListener& Acquire(Node& thing);
  void Release();
  Event<> Clicked, PointerEntered, PointerExited;
  Event<std::vector<std::string_view>&> Asked;  // for its prompt: the kinds of blocks that a click runs

  int OwnPrompts = 0;  // of other features of the thing: it needs no second one
  bool HasClick() const { return Clicked.Heard(); }
  bool UsableHere() const;    // nobody took it from this player
  bool CanUseNow() const;     // nobody edits, and nothing covers the world
  float ReachMetres() const;  // 0: any distance
  bool WithinReach() const;
  float DistanceToMe() const;
  static Node* UsedRecently(float seconds);  // the last thing that was clicked, if that is not longer ago
  // "switched_off", "not_clickable", or nothing.
  std::string_view WhyNoPress() const;
  void UseFromPrompt();

  void OnEnable() override;
  void OnDisable() override;
  void OnPointer(Message message) override;
  bool Hears(Message message) const override {
    return message == Press || message == Click || message == Enter || message == Leave;
  }
  bool ClickWouldOpen() override { return HasClick() && UsableHere(); }

 private:
  void Down();
  void UpAsButton();
  void Fire();
  void Count();
  Routine Watch();
  Routine GoUnlessWanted();
  void KeepPrompt();

  struct State {
    int users = 0, hovering = 0, watchedShape = -1;
    int64_t lastClickFrame = -1;
    bool pressed = false, onInterface = false;
    Vector2 pressPoint;
    std::vector<Ref<Component>> relays;
    Ref<WorldClickPrompt> prompt;
  };
  Live<State> state_;  // who copies a thing doesn't copy who listens to it
};

// Passes on what the collider of a part of the thing hears.
class WorldPointerRelay final : public Component, public PointerTarget {
 public:
  Ref<WorldPointerListener> owner;
  void OnPointer(Message message) override {
    if (owner) owner->OnPointer(message);
  }
  bool Hears(Message message) const override { return owner && owner->Hears(message); }
};
