/*
 * Draws a track with named stops and reports a choice through Picked. Make creates the node and
 * calls Build, which lays out the bar, the dots and the labels and then adds the engine's slider
 * to the same node. A changed value and a lifted pointer both lead to Follow, which drops locked
 * tracks and repeats, and from there to Set, which redraws and tells. The chosen stop is kept in
 * look_.at apart from the slider's value, because the slider can't express that nothing was
 * chosen.
 */
#include "app/activity/questions/sliders/StopTrack.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/widgets/QueltEffects.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// The bar lies 15 to 23 below the top, so its middle is at 19 and the handle, 28 high, reaches
// from 5 to 33. The labels fill the lowest 38 of the 74 and begin at 36, clear of the handle.
constexpr float TrackHeight = 74, Inset = 18, BarTop = 15, BarHeight = 8, LabelHeight = 38, Edge = 6;

Image& Plate(Node& parent, std::string name, int radius, ColorRole role) {
  Image& image = Factory::Rect(parent, std::move(name)).node().Add<Image>();
  image.SetSprite(UI::QueltSprites::Rounded(radius)).SetMode(Image::Mode::Sliced);
  image.SetColor(UI::QueltPaper::At(parent, role));
  // Plates are only decoration: presses are meant for the track beneath them.
  image.pointerTarget = false;
  return image;
}

}  // namespace

StopTrack& StopTrack::Make(Node& parent, const std::vector<std::string>& labels, const Look& look) {
  Box& track = Factory::Rect(parent, "Track");
  Factory::Size(track, -1, TrackHeight, 1).SetMinHeight(TrackHeight);
  // Invisible, but it gives the whole track a surface to press, as the plates and labels aren't
  // pointer targets.
  track.node().Add<Image>().SetColor({0, 0, 0, 0});
  StopTrack& made = track.node().Add<StopTrack>([&](StopTrack& one) {
    one.look_ = look;
    // At least two, so that the slider's range, 0 to count_ - 1, has a length even with one label
    // or none.
    one.count_ = std::max(2, static_cast<int>(labels.size()));
  });
  made.Build(labels);
  return made;
}

void StopTrack::Build(const std::vector<std::string>& labels) {
  Image& bar = Plate(node(), "Bar", 4, ColorRole::Surface);
  bar.box().SetAnchors({0, 1}, {1, 1}).SetOffsetMin({Inset, -BarTop - BarHeight}).SetOffsetMax({-Inset, -BarTop});
  fill_ = Plate(bar.node(), "Fill", 4, ColorRole::Accent);
  fill_->box().SetAnchors({0, 0}, {0, 1}).SetOffsetMin({0, 0}).SetOffsetMax({0, 0});
  for (int i = 0; i < count_; ++i) {
    Image& dot = Plate(bar.node(), "Stop" + std::to_string(i), 6, ColorRole::Border);
    // Anchored by its share of the bar and centred there: three stops stand at 0, 0.5 and 1.
    dot.box().SetPivot({0.5f, 0.5f}).SetAnchors({Share(i), 0.5f}).SetAnchoredPosition({0, 0});
    dots_.push_back(dot);
  }
  for (size_t i = 0; i < labels.size(); ++i) AddLabel(labels[i], static_cast<int>(i), static_cast<int>(labels.size()));
  const auto disc = [&](const char* name, ColorRole fill, Color edge, int thickness) -> Image& {
    Image& made = Plate(bar.node(), name, 14, fill);
    made.box().SetPivot({0.5f, 0.5f}).SetAnchors({0, 0.5f}).SetSizeDelta({28, 28}).SetAnchoredPosition({0, 0});
    Image& ring = Plate(made.node(), "Edge", 14, ColorRole::None);
    ring.SetSprite(UI::QueltSprites::RoundedOutline(14, thickness)).SetColor(edge);
    ring.box().Fill();
    return made;
  };
  grip_ = disc("Grip", ColorRole::Surface, UI::QueltPaper::At(node(), ColorRole::Accent), 3);
  handle_ = disc("Handle", ColorRole::Accent, {1, 1, 1, 1}, 2);

  slider_ = node().Add<::Slider>([&](::Slider& slider) {
    slider.tinted = false;
    slider.SetRange(0, static_cast<float>(count_ - 1), true);
    // An unset track has -1, which is outside the range, so the slider starts at 0. The listener
    // is attached only afterwards, so this value isn't taken for a choice.
    slider.SetQuietly(static_cast<float>(std::max(look_.at, 0)));
  });
  slider_->SetFill(&fill_->box());
  slider_->SetHandle(&handle_->box());
  slider_->changed.Listen(this, &StopTrack::Follow);
  QuestionTypes::Still(*slider_, look_.locked, false);
  // Comes last, because it needs the dots, names, grip and handle made above.
  Set(look_.at, false);
}

// Each label stands under its stop; the first and the last keep to the edges.
void StopTrack::AddLabel(const std::string& text, int stop, int labels) {
  ::Label& label = CreatorUI::Words(node(), text, TextRole::BodySmall, ColorRole::TextSecondary);
  CreatorUI::Loose(label.node());
  label.pointerTarget = false;
  const bool first = stop == 0, last = stop == labels - 1;
  // Labels are anchored to the track, but the dots to the bar, which is inset by 18 on both sides;
  // shift makes up for that. With five labels, stop 1 has a share of 0.25: its label spans 0.15 to
  // 0.35 of the width and moves right by 9, as the dot stands at 18 + 0.25 * (width - 36).
  const float each = 1 / static_cast<float>(labels), share = Share(stop), shift = (1 - 2 * share) * Inset;
  const float from = first ? 0 : last ? 1 - each : share - each / 2;
  const float to = last ? 1 : first ? each : share + each / 2;
  label.box().SetAnchors({from, 0}, {to, 0});
  label.box().SetOffsetMin({first ? Edge : shift, 0}).SetOffsetMax({last ? -Edge : shift, LabelHeight});
  label.SetWrap(true).SetAlign(first ? AlignX::Left : last ? AlignX::Right : AlignX::Center, AlignY::Top);
  names_.push_back(label);
}

// Redraws the whole track for a stop, or for none with -1. Only with tell does it also play the
// effect and call Picked.
void StopTrack::Set(int stop, bool tell) {
  look_.at = stop;
  handle_->node().SetActive(stop >= 0);
  // The ring takes the handle's place only while a choice can still be made; a locked track
  // without one shows neither.
  grip_->node().SetActive(stop < 0 && !look_.locked);
  fill_->node().SetActive(stop >= 0);
  const ColorRole role = !look_.mark ? ColorRole::Accent : *look_.mark ? ColorRole::Success : ColorRole::Danger;
  const Color tone = UI::QueltPaper::At(node(), role);
  fill_->SetColor(tone);
  handle_->SetColor(tone);
  for (int i = 0; i < count_; ++i) {
    Image& dot = *dots_[static_cast<size_t>(i)];
    const bool right = i == look_.rightAt;
    // With -1 every dot lies beyond the stop and gets the border colour, except one marked as
    // right.
    dot.SetColor(right      ? UI::QueltPaper::At(node(), ColorRole::Success)
                 : i > stop ? UI::QueltPaper::At(node(), ColorRole::Border)
                            : tone);
    dot.box().SetSizeDelta(right ? Vector2{16, 16} : Vector2{12, 12});
  }
  for (size_t i = 0; i < names_.size(); ++i) {
    const bool chosen = static_cast<int>(i) == stop, right = static_cast<int>(i) == look_.rightAt;
    CreatorUI::Tone(*names_[i], chosen ? role : right ? ColorRole::Success : ColorRole::TextSecondary);
    names_[i]->SetBold(chosen || right);
  }
  if (!tell) return;
  UI::QueltPop::On(handle_->node(), 0.25f);
  Picked(stop);
}

void StopTrack::Follow(float value) {
  const int stop = Numbers::RoundToInt(value);
  // Compared with look_.at, not with the slider's old value: on an untouched track 0 differs from
  // -1, so the first stop can be chosen. Lifting the pointer after a drag finds the same stop and
  // reports nothing twice.
  if (!look_.locked && stop != look_.at) Set(stop, true);
}

// The first stop is where an untouched slider stands already: choosing it changes no value. A finger that went up or
// down has scrolled and chosen nothing.
void StopTrack::OnPointerUp(PointerEvent& event) {
  const Vector2 moved = event.position - event.pressPosition;
  // A touch that was dragged 5 across and 40 down is a scroll, one of 40 across and 5 down isn't.
  // Other pointers are never taken for scrolling.
  const bool scrolled = event.kind == PointerEvent::Touch && event.dragging && std::abs(moved.y) > std::abs(moved.x);
  if (slider_->Usable() && !scrolled) Follow(slider_->value());
}

}  // namespace Quelt::Creator
