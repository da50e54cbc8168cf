#include "app/activity/present/studio/TimelineClip.h"

#include "app/activity/present/studio/ClipWords.h"
#include "app/activity/present/studio/CutsceneEditor.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/FingerReach.h"
#include "app/interface/screen/QueltFingerSize.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {
constexpr float Narrowest = 14, Inset = 3, GripPixels = 10, GripSeconds = 0.25f;
constexpr float WordsLeft = 8, WordsRight = 10;
constexpr float LeastForWords = 64;  // below that, a short one would show two letters and dots
constexpr float Resting = 0.78f;     // how solid those are that aren't chosen
constexpr int Radius = 8;

class ClipHandle final : public Component,
                         public DragReadyHandler,
                         public DragHandler,
                         public DragEndHandler,
                         public DragCancelHandler {
 public:
  Ref<TimelineClip> clip;
  void OnDragReady(PointerEvent& event) override { clip->Grab(event, true); }
  void OnDrag(PointerEvent& event) override { clip->OnDrag(event); }
  void OnDragEnd(PointerEvent& event) override { clip->OnDragEnd(event); }
  void OnDragCancel(PointerEvent& event) override { clip->OnDragCancel(event); }
};

}  // namespace

TimelineClip& TimelineClip::Make(Node& lane, CutsceneEditor& editor) {
  Box& box = Factory::Rect(lane, "Clip");
  box.SetAnchors({0, 0}, {0, 1}).SetPivot({0, 0.5f});
  TimelineClip& clip = box.node().Add<TimelineClip>();
  clip.editor_ = editor;
  clip.fill_ = box.node().Add<Image>(
      [](Image& image) { image.SetSprite(UI::QueltSprites::Rounded(Radius)).SetMode(Image::Mode::Sliced); });
  clip.words_ = CreatorUI::Words(box, "", TextRole::Caption);
  clip.words_->node().Get<UI::QueltThemedText>()->manageColor = false;
  clip.words_->SetWrap(false).SetOverflow(Overflow::Ellipsis).SetColor({1, 1, 1, 1});
  clip.words_->pointerTarget = false;
  if (DeviceManager::IsMobile()) {
    clip.AddHandle();
  } else {
    Box& grip = Factory::Rect(box, "Grip");
    grip.SetAnchors({1, 0.2f}, {1, 0.8f}).SetPivot({1, 0.5f}).SetAnchoredPosition({-3, 0}).SetSizeDelta({3, 0});
    grip.node().Add<Image>([](Image& image) {
      image.pointerTarget = false;
      image.SetColor({1, 1, 1, 0.45f});
    });
  }
  Box& edge = Factory::Rect(box, "Edge");
  Factory::Stretch(edge);
  clip.edge_ = edge.node().Add<Image>([](Image& image) {
    image.pointerTarget = false;
    image.SetSprite(UI::QueltSprites::RoundedOutline(Radius, 2)).SetMode(Image::Mode::Sliced);
  });
  edge.node().SetActive(false);
  UI::QueltTooltipTarget::Explain(&clip, "present.cutscene.clip.tip");
  return clip;
}

void TimelineClip::AddHandle() {
  Box& handle = Factory::Rect(*this, "Handle");
  handle.node().Add<Image>([](Image& area) { area.SetColor({0, 0, 0, 0}); });
  handle.node().Add<ClipHandle>([this](ClipHandle& made) { made.clip = this; });
  Box& plate = Factory::Rect(handle, "Plate");
  plate.node().Add<Image>([](Image& image) {
    image.pointerTarget = false;
    image.SetSprite(UI::QueltSprites::Rounded(Radius)).SetMode(Image::Mode::Sliced);
  });
  Box& line = Factory::Rect(plate, "Line");
  line.SetAnchors({0.5f, 0.3f}, {0.5f, 0.7f}).SetSizeDelta({3, 0}).SetAnchoredPosition({});
  line.node().Add<Image>([](Image& image) {
    image.pointerTarget = false;
    image.SetColor(CreatorUI::C(ColorRole::SurfaceSunken));
  });
  handle_ = handle;
  handle.node().SetActive(false);
}

// One sees it within the clip. A finger may press beyond it, too, so far as the film goes on.
void TimelineClip::PlaceHandle(float width) {
  const float seen = std::min(UI::FingerReach::End(20), width / 2),
              reach = seen + UI::QueltFingerSize::Millimetres(*this, 4);
  const float free = node().parent()->Get<Box>()->width() - span_.at * look_.scale - width;
  const float beyond = std::clamp(free, 0.0f, reach - seen);
  const float within = std::clamp(reach - beyond, seen, std::max(seen, width / 2));
  handle_->SetAnchors({1, 0}, {1, 1}).SetOffsetMin({-within, 0}).SetOffsetMax({beyond, 0});
  Box& plate = *handle_->node().Child("Plate")->Get<Box>();
  plate.SetAnchors({1, 0}, {1, 1}).SetOffsetMin({-beyond - seen, 0}).SetOffsetMax({-beyond, 0});
}

template <class C>
void TimelineClip::Show(const C& clip, const Look& look, bool renamed) {
  const C* shown = std::get_if<C>(&clip_);
  const bool changed = !shown || !(*shown == clip);
  if (changed || renamed) {
    whole_ = ClipWords::Of(clip);
    brief_ = ClipWords::Brief(clip);
    FitWords();
  }
  if (changed) {
    clip_ = clip;
    id_ = clip.id;
    node().name = "Clip_" + id_;
  }
  if (changed || look.scale != look_.scale) {
    look_.scale = look.scale;
    Place({clip.at, clip.len});
  }
  if (look != look_ || changed) Paint(look);
}

template void TimelineClip::Show(const ShotClip&, const Look&, bool);
template void TimelineClip::Show(const ActClip&, const Look&, bool);
template void TimelineClip::Show(const NarrationClip&, const Look&, bool);
template void TimelineClip::Show(const MusicClip&, const Look&, bool);
template void TimelineClip::Show(const CardClip&, const Look&, bool);
template void TimelineClip::Show(const FadeClip&, const Look&, bool);

void TimelineClip::Place(FilmLanes::Span span) {
  span_ = span;
  const float width = std::max(span.len * look_.scale, Narrowest);
  node().Get<Box>()->SetAnchoredPosition({span.at * look_.scale, 0}).SetSizeDelta({width, -2 * Inset});
  if (handle_) PlaceHandle(width);
  words_->node().SetActive(width >= LeastForWords);
  FitWords();
}

void TimelineClip::FitWords() {
  const float right = handle_ && handle_->node().active() ? UI::FingerReach::End(20) + 4 : WordsRight;
  words_->box().Fill(WordsLeft, 0, right, 0);
  words_->SetText(whole_);
  const float room = node().Get<Box>()->width() - WordsLeft - right;
  if (words_->Preferred().x > room) words_->SetText(brief_);
}

void TimelineClip::Paint(const Look& look) {
  look_ = look;
  fill_->SetColor(look.colour.WithAlpha(look.selected ? 1 : Resting));
  edge_->node().SetActive(look.selected);
  if (!handle_ || handle_->node().active() == look.selected) return;
  handle_->node().SetActive(look.selected);
  FitWords();
}

// ---- the pointer

float TimelineClip::TimeAt(const PointerEvent& event) const {
  const Box& lane = *node().parent()->Get<Box>();
  const std::optional<Vector2> point = event.PointOn(lane);
  return point ? (point->x - lane.rect().x) / look_.scale : grabbed_;
}

void TimelineClip::OnPointerClick(PointerEvent& event) {
  if (!event.dragging) editor_->ShowClip(id_);
}

void TimelineClip::Grab(const PointerEvent& event, bool end) {
  grabbed_ = TimeAt(event);
  wanted_ = span_;
  resizing_ = end;
}

void TimelineClip::OnDragReady(PointerEvent& event) {
  const float width = node().Get<Box>()->width() / look_.scale;  // short ones can still be moved
  const float grip = std::min(std::max(GripSeconds, GripPixels / look_.scale), width / 3);
  Grab(event, !handle_ && TimeAt(event) > span_.at + width - grip);
}

void TimelineClip::OnDrag(PointerEvent& event) {
  dragged_ = true;
  const float by = TimeAt(event) - grabbed_;
  Place(FilmLanes::Fit(editor_->film(), {wanted_.at + (resizing_ ? 0 : by), wanted_.len + (resizing_ ? by : 0)}));
}

void TimelineClip::OnDragEnd(PointerEvent&) {
  if (std::exchange(dragged_, false)) editor_->MoveClip(id_, span_);
}

void TimelineClip::OnDragCancel(PointerEvent&) {
  if (std::exchange(dragged_, false)) Place(wanted_);
}

}  // namespace Quelt::Creator
