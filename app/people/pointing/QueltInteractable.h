#pragma once
#include "app/people/pointing/QueltFocusHighlight.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/people/pointing/QueltWorldPrompt.h"
#include "base/PerRun.h"
#include "engine/physics/WorldPointer.h"

// Makes a thing in the space usable, on every device. Whoever is near it, or points at it, and sees it, is shown a
// prompt; of all that could show, one has the focus. A feature adds this to a node, says where and when, and listens to
// `Interacted`. Callbacks write their answer: `available = {this, &Door::MayOpen}` with `void MayOpen(bool& may)`.
class QueltInteractable final : public Component, public PointerTarget, public WorldClickable {
 public:
  enum class Mode : int32_t { Proximity, Aim, Both };  // when it is offered: near, pointed at, either
  // Who stands beside a person, or what a task asks for, means those rather than a seat, unless they point at it.
  // To stand up is about oneself: that is offered wherever one looks.
  enum class About : uint8_t { Thing, Person, Seat, Oneself };
  static constexpr double SightSeconds = 0.1;
  static constexpr float Stickiness = 6;                  // of the focus, in points
  static constexpr float PickReach = 12, ClickSlop = 12;  // metres, pixels
  static constexpr std::string_view UsePrompt = "", UseClick = "click", UseBoth = "both";

  Mode mode = Mode::Proximity;
  About about = About::Thing;
  float distance = 2.2f;  // its reach: metres along the ground that count as near
  std::string promptKey = "interact.use", icon = "touch_app";
  Ref<Node> anchor;                // where the prompt floats; its own node if none is set
  float height = 1.1f;             // above it
  Action<bool&> available;         // whether it may be offered now
  Action<bool&> fromHere;          // whether one stands and looks right for it, beside its distance
  bool first = false;              // comes before all others, and needs not be seen
  bool comesLast = false;          // only where nothing else can be used
  float yields = 0;                // to others about as near and as far ahead, in points of the focus
  bool held = false;               // it is used by holding it down for a while
  Ref<Node> target;                // what it is about, and must be in sight; its own node if none is set
  Action<Bounds&> targetArea;      // the part of the target to look at; what is drawn of it if none is set
  Ref<Node> sightIgnore;           // hides nothing
  bool highlight = true;           // the target, while the prompt shows
  Action<std::string&> useWithOf;  // one of the words above; what the element's properties say if none is set

  Event<> Interacted;

  Node& Target() const { return target ? *target : node(); }
  void SetPrompt(std::string_view key, std::string_view iconName, Quelt::UI::QueltLoc::Arguments arguments = {});
  void SetHint(std::string_view key);  // empty: what the device needs
  static std::string_view DeviceHint();
  void PointerOver(bool over) { state_->pointerOver = over; }  // for those who find out in their own way
  bool Allowed() const;                                        // it may be offered now
  Bounds Area() const;                                         // of the target: the part to look at
  void Use();                                                  // if its prompt shows
  bool UseHeld() const;
  std::string UseWith() const;
  bool ByPrompt() const;
  bool ByClick() const;
  bool IsShowing() const { return state_->showing; }
  Node* PromptTransform() const { return state_->prompt ? &state_->prompt->node() : nullptr; }

  // People cheer there: what they have just done with isn't offered meanwhile. A click on a thing still counts.
  static void Rest(Vector3 around, float metres, double seconds);
  static int Showing();                 // prompts that show: others leave the keys for using things to them
  static QueltInteractable* Focused();  // whose prompt shows
  static bool AnyOtherUnder(const Node* root, const QueltInteractable* except);
  static inline PerRun<std::vector<Ref<Node>>> Wanted;  // what guides lead to comes first
  static bool IsWanted(const Node& thing);

  // ---- what lies under the mouse, or in the middle while it turns the view; nothing in a headset
  static Node* Pointed();
  static bool PointedAt(const Node& thing) { return Pointed() && Pointed()->IsBelow(thing); }
  static Node* Under(Vector2 pixel);
  static bool ClickedOn(const Node& thing);  // a short click or tap landed there in this frame
  // Whether it is the second press of a double click, on things or on what hangs before them. Call it once for each.
  static bool IsSecondPress(Vector2 pixel);
  static bool IsSecondKeyPress();  // the same for the key or the button that uses what is offered

  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;
  void OnFrame() override;
  void OnLateFrame() override;
  void OnPointer(Message message) override { PointerOver(message == Enter); }
  bool Hears(Message message) const override { return message == Enter || message == Leave; }
  bool ClickWouldOpen() override { return state_->wanted && ByClick(); }

 private:
  struct State {
    double nextSight = 0, nextIdleAsk = 0, saysSince = 0;
    bool inSight = true, showing = false, pointerOver = false, wanted = false, promptWanted = false;
    float score = 0;
    std::string hint;
    Quelt::UI::QueltLoc::Arguments arguments;
    Ref<QueltWorldPrompt> prompt;
    Ref<QueltFocusHighlight> outline;
  };
  Node& Anchor() const { return anchor ? *anchor : node(); }
  bool Aimed() const { return state_->pointerOver || (state_->prompt && state_->prompt->Hovered); }
  bool Near() const;
  bool ReachedByClick() const;
  bool IsBefore() const;  // the player stands right before it
  bool IsPointedAt() const { return state_->score < 0; }
  bool GivesWay() const;
  bool Rests() const;
  bool Wants();
  float Score() const;
  void Show(bool show);
  void Act();
  void NoteChange();
  bool HasJustCome() const;
  void Outline(Node* thing);
  static Ref<QueltInteractable> WhatLiesOn(QueltInteractable& thing);  // or the thing itself
  static bool HasGoalNear();
  static void Decide();
  static void ReadClick();
  Live<State> state_;
};
