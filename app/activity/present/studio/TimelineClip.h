#pragma once
#include <variant>

#include "app/activity/present/studio/FilmLanes.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::Creator {

class CutsceneEditor;

// A clip on its lane of the timeline. A click chooses it, a drag moves it, and at its right end makes it longer. For
// fingers, the end of the chosen one has a larger handle.
class TimelineClip final : public Component,
                           public ClickHandler,
                           public DragReadyHandler,
                           public DragHandler,
                           public DragEndHandler,
                           public DragCancelHandler {
 public:
  struct Look {
    float scale = 1;  // units a second
    Color colour;
    bool selected = false;
    bool operator==(const Look&) const = default;
  };
  static TimelineClip& Make(Node& lane, CutsceneEditor& editor);
  // Shows a clip anew where it differs from what is shown. `renamed`: the things that it names may have other names.
  template <class C>
  void Show(const C& clip, const Look& look, bool renamed);
  bool IsDragged() const { return dragged_; }
  void Grab(const PointerEvent& event, bool end);

  void OnPointerClick(PointerEvent& event) override;
  void OnDragReady(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent& event) override;
  void OnDragCancel(PointerEvent& event) override;

 private:
  using AnyClip = std::variant<std::monostate, ShotClip, ActClip, NarrationClip, MusicClip, CardClip, FadeClip>;
  float TimeAt(const PointerEvent& event) const;
  void Place(FilmLanes::Span span);
  void FitWords();
  void Paint(const Look& look);
  void AddHandle();
  void PlaceHandle(float width);

  Ref<CutsceneEditor> editor_;
  Ref<Image> fill_, edge_;
  Ref<Label> words_;
  Ref<Box> handle_;
  AnyClip clip_;
  std::string id_, whole_, brief_;
  Look look_;
  FilmLanes::Span span_, wanted_;
  float grabbed_ = 0;  // the moment where the drag began
  bool dragged_ = false, resizing_ = false;
};

}  // namespace Quelt::Creator
