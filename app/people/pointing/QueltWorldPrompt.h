#pragma once
#include "app/interface/kit/KeyLine.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/notices/RoomLabel.h"
#include "app/interface/screen/QueltCursor.h"
#include "app/interface/widgets/PlateTail.h"
#include "base/Event.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Image.h"

class Camera;

// The small card that floats where something can be used: what happens, and how to do it on this device. It faces the
// user, is as easy to read from afar as from near, and can be pressed itself. Whoever drags from there looks around.
class QueltWorldPrompt final : public Component,
                               public EnterHandler,
                               public ExitHandler,
                               public DownHandler,
                               public UpHandler,
                               public Quelt::UI::CursorShape {
 public:
  static constexpr int Order = 100;  // after the camera has moved
  static constexpr float MetresPerUnit = 0.0011f, ReadingDistance = 1.6f;

  static QueltWorldPrompt& Create(Node& anchor, float height, std::string_view key, std::string_view icon,
                                  std::string_view hintKey);
  static float WidthAt(float distance);  // in metres, of a card seen from there

  void Set(std::string_view key, std::string_view icon, Quelt::UI::QueltLoc::Arguments arguments = {});
  void SetHint(std::string_view key);
  // What else can be done with the thing, each with its own key, beside what the prompt itself does.
  struct Deed {
    std::string_view textKey;
    std::string key;  // as it stands on the keyboard
    void (*act)() = nullptr;
    bool operator==(const Deed&) const = default;
  };
  void SetDeeds(const std::vector<Deed>& deeds);
  void SetBrief(bool brief);  // its icon alone, which calls nobody
  void SetShown(bool shown);  // it fades
  void Follow(Node& to, float over) {
    anchor_ = to;
    height_ = over;
  }

  Action<Bounds&> thing;  // what it is about: a tail leads there from where cards or heads have pushed it aside
  bool Hovered = false;
  bool held = false;       // it wants to be held down: the press counts from its beginning
  bool ofOneself = false;  // on a flat screen, what one does with oneself has its place in the picture
  Event<> Pressed;

  void OnLateFrame() override;
  void OnPointerEnter(PointerEvent&) override { Hovered = true; }
  void OnPointerExit(PointerEvent&) override { Hovered = false; }
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  Quelt::UI::QueltCursor::Shape Over(Vector2) override { return Quelt::UI::QueltCursor::Shape::Hand; }

 private:
  void Build();
  void AddDeed(Node& column, const Deed& deed);
  void Face(const Node& eye);
  void StandLow(const Camera& camera);
  Rect FindThing(const Camera& camera);
  void PointAtThing(const Camera& camera, const Rect& plate, const Rect& seen);
  Ref<Node> anchor_;
  float height_ = 0, alpha_ = 0;
  bool shown_ = false;
  Ref<Group> group_;
  Ref<Label> label_;
  Ref<Quelt::UI::KeyLine> hint_;
  Ref<Image> icon_;
  Ref<Quelt::UI::PlateTail> tail_;
  Bounds thing_;
  Quelt::UI::RoomLabel place_{Quelt::UI::RoomLabel::Rank::Prompt};
  double nextLook_ = 0;
  std::vector<Deed> deeds_;
};
