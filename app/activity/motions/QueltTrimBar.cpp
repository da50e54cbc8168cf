/*
 * Lets somebody choose which part of a motion is played, by dragging two ends along a strip of
 * pictures. The pointer methods change only the chosen part, and OnLateFrame lays out the ends,
 * the shades and the mark of the present moment from it in each frame. The owner hears of a change
 * when the pointer is let go, not during the drag. Playing, holding and seeking go through the
 * preview, whose absence the later methods allow for.
 */
#include "app/activity/motions/QueltTrimBar.h"

#include "app/activity/motions/MotionPictures.h"
#include "app/activity/motions/QueltMotionPreview.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/FingerReach.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "base/Numbers.h"
#include "engine/device/Texture.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

QueltTrimBar& QueltTrimBar::Make(Node& parent, float length, Part part, QueltMotionPreview& preview,
                                 Action<Part> changed) {
  Box& controls = CreatorUI::Row(parent, "Controls", 10, 34);
  Image& panel = Factory::Panel(parent, "Timeline", ColorRole::SurfaceRaised, 8);
  Factory::Size(panel.node(), -1, 56, 1);
  panel.node().Add<ShapeMask>();
  LitStage::Under(panel.node());
  UI::QueltTooltipTarget::Explain(&panel, "motions.trim.tip");
  auto& bar = panel.node().Add<QueltTrimBar>();
  // The boxes are all anchored to the left edge, so the pivot decides which way they grow: 0 to
  // the right of their position, 1 to the left, 0.5 to both sides.
  const auto add = [&](const char* name, Color colour, float pivot) {
    Box& box = Factory::Rect(panel.node(), name);
    box.node().Add<Image>([&](Image& image) {
      image.SetColor(colour);
      image.pointerTarget = false;
    });
    box.SetAnchors({0, 0}, {0, 1}).SetPivot({pivot, 0.5f});
    return Ref<Box>(box);
  };
  // Added before the shades and the ends, so that those lie over the pictures.
  bar.poses_ = Factory::Rect(panel.node(), "Poses");
  bar.poses_->Fill();
  const Color accent = CreatorUI::C(ColorRole::Accent, {0, 1, 1, 1});
  bar.before_ = add("Before", {0, 0, 0, 0.45f}, 0);
  bar.after_ = add("After", {0, 0, 0, 0.45f}, 1);
  bar.start_ = add("Start", accent, 0);
  bar.end_ = add("End", accent, 1);
  bar.now_ = add("Now", LitStage::Ink, 0.5f);
  bar.preview_ = &preview;
  bar.changed_ = std::move(changed);
  // Times are divided by the length later on, so it mustn't be zero.
  bar.length_ = std::max(length, 0.01f);
  bar.part_ = part;
  bar.AddControls(controls);
  // Pictures are only taken if the preview already plays an entry of its own, so that one has to
  // be given to it before the bar is made.
  if (preview.entry()) bar.ShowPoses(preview.entry()).Forget();
  return bar;
}

// Side by side, each where it belongs in time.
Task<> QueltTrimBar::ShowPoses(QueltAnimations::Entry entry) {
  constexpr int Count = 12;
  const std::string look = preview_->Look();
  std::vector<Task<Pixels>> taken;  // all at once: one person stands for all of them
  // Each picture is of the middle of its share: a motion of 6 seconds has 12 shares of 0.5, taken
  // at 0.25, 0.75 and so on up to 5.75.
  for (int i = 0; i < Count; ++i)
    taken.push_back(MotionPictures::Take(entry, look, length_ * (static_cast<float>(i) + 0.5f) / Count));
  for (int i = 0; i < Count; ++i) {
    Pixels picture = co_await taken[static_cast<size_t>(i)];
    // The bar can be gone after each wait, and its fields mustn't be used then.
    if (Ended()) co_return;
    // A picture that couldn't be taken leaves its place empty. The others keep theirs, as the
    // anchors come from the index.
    if (picture.rgba.empty()) continue;
    Box& box = Factory::Rect(*poses_, "Pose" + std::to_string(i));
    box.SetAnchors({static_cast<float>(i) / Count, 0}, {static_cast<float>(i + 1) / Count, 1});
    box.SetOffsetMin({}).SetOffsetMax({});
    Image& image = box.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
    image.SetKeepsAspect(true);
    image.SetSprite(::Make<Sprite>(::Make<Texture>(std::move(picture))));
  }
}

void QueltTrimBar::AddControls(Node& parent) {
  play_ = CreatorUI::IconButton(parent, "Play", "pause", "anim.adjust.play.tip", {this, &QueltTrimBar::TogglePlay},
                                ControlSize::Small);
  time_ = CreatorUI::Words(parent, "", TextRole::Body, ColorRole::TextSecondary).SetEvenDigits(true);
  CreatorUI::Spring(parent);
  keeps_ = CreatorUI::Words(parent, "", TextRole::BodySmall, ColorRole::TextMuted).SetEvenDigits(true);
}

void QueltTrimBar::TogglePlay() {
  if (!preview_) return;
  // Both are needed: the flag keeps the preview from beginning a finished motion again, and Hold
  // stops the one that is playing.
  preview_->held = !preview_->held;
  if (CharacterMotion* motion = preview_->Motion()) motion->Hold(preview_->held);
}

// In real seconds: a slower motion takes longer.
void QueltTrimBar::ShowTimes() {
  const auto say = [](float seconds) { return UI::QueltNumbers::Say(seconds, "0.0"); };
  keeps_->SetText(QueltLoc::Get("anim.adjust.keep", {say(part_.from), say(part_.to)}));
  const QueltAnimations::Entry entry = preview_ ? preview_->entry() : nullptr;
  const CharacterMotion* motion = preview_ ? preview_->Motion() : nullptr;
  const float played = motion ? motion->GesturePlayed() : -1;
  // Below zero there is no gesture to time, and the last text stays.
  if (!entry || played < 0) return;
  const float speed = std::max(entry->speed, 0.05f), whole = entry->PlayLength();
  // A loop shows the time within its present round: 7 seconds played of a segment of 3 show as 1,
  // before the speed is reckoned in.
  const float now = entry->loop ? std::fmod(played, entry->Segment()) : played;
  time_->SetText(QueltLoc::Get("anim.adjust.time", {say(std::min(now / speed, whole)), say(whole)}));
}

void QueltTrimBar::OnLateFrame() {
  const float width = node().Get<Box>()->width();
  const bool isMobile = DeviceManager::IsMobile();
  // Without a width there is nothing to lay out yet.
  if (width <= 1) return;
  // The picture on the button is changed only when the state has changed. The flag belongs to the
  // preview and can be set from elsewhere, so it is compared here and not just in TogglePlay.
  if (const bool held = preview_ && preview_->held; std::exchange(showsHeld_, held) != held)
    play_->ShowPicture(held ? "play_arrow" : "pause");
  const auto at = [&](float time) { return width * Clamp01(time / length_); };
  const auto place = [](Box& box, float x, float wide) { box.SetAnchoredPosition({x, 0}).SetSizeDelta({wide, 0}); };
  place(*before_, 0, at(part_.from));
  place(*after_, width, width - at(part_.to));
  // On a mobile device the end that is being dragged is half as wide again.
  const auto end = [&](int which) { return UI::FingerReach::End(10) * (dragging_ == which && isMobile ? 1.5f : 1); };
  place(*start_, at(part_.from), end(0));
  place(*end_, at(part_.to), end(1));
  const CharacterMotion* motion = preview_ ? preview_->Motion() : nullptr;
  const float time = motion ? motion->GestureTime() : -1;
  ShowTimes();
  now_->node().SetActive(time >= 0);
  // Kept within the chosen part, so the mark doesn't run into the shades while an end is moved
  // past the present moment.
  place(*now_, at(std::clamp(time, part_.from, part_.to)), 3);
}

// Seconds from the start of the untrimmed motion, held between 0 and the length. In a bar 400 wide
// for 4 seconds, a point 100 from the left is 1 second.
float QueltTrimBar::TimeAt(const PointerEvent& event) const {
  const Box& box = *node().Get<Box>();
  const std::optional<Vector2> point = event.PointOn(box);
  return point ? Clamp01((point->x - box.rect().x) / std::max(box.width(), 1.0f)) * length_ : 0;
}

void QueltTrimBar::OnPointerDown(PointerEvent& event) {
  kept_ = part_;
  // Each end lies within the part that is played, and a finger takes hold of it on both sides.
  const float width = std::max(node().Get<Box>()->width(), 1.0f),
              inside = UI::FingerReach::End(0) / 2 / width * length_;
  // How close a press must be to take hold of an end, in seconds. Grip is a share of the bar's
  // width, and the size of a finger takes its place where that is larger.
  const float near = std::max(Grip, UI::QueltFingerSize::Apart(node(), 0) * 0.6f / width) * length_;
  const float time = TimeAt(event), start = std::abs(time - part_.from - inside),
              end = std::abs(time - part_.to + inside);
  // Nothing within reach gives -1, and the press seeks in the motion instead. Where both are
  // equally close, the start is taken.
  dragging_ = std::min(start, end) > near ? -1 : start <= end ? 0 : 1;
  if (dragging_ < 0 && preview_ && preview_->Motion()) preview_->Motion()->Seek(time);
}

void QueltTrimBar::OnDrag(PointerEvent& event) {
  const float time = TimeAt(event);
  // The ends can't pass each other, as Least stays between them. The inner max and min keep the
  // limits of clamp in order when the whole motion is shorter than Least.
  if (dragging_ == 0) part_.from = std::clamp(time, 0.0f, std::max(part_.to - Least, 0.0f));
  if (dragging_ == 1) part_.to = std::clamp(time, std::min(part_.from + Least, length_), length_);
}

void QueltTrimBar::OnPointerUp(PointerEvent&) {
  // The exchange ends the drag and tells whether there was one, so a press that only sought a
  // moment reports no change.
  if (std::exchange(dragging_, -1) >= 0) changed_(part_);
}

}  // namespace Quelt::Creator
