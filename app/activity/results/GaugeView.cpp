/*
 * Draws one score as a bar or as a dial with a needle, either in a card on the screen or on a
 * small world canvas beside a character. Both makers set the score and then call Build, which
 * creates the parts once; Follow later brings in changed definitions. On late frames the view
 * places itself, announces changes of the target value, moves the shown value towards it and calls
 * Draw only while something has changed or is still moving. A NaN in shown_ or drawn_ means that
 * nothing has been taken over or drawn yet.
 */
#include "app/activity/results/GaugeView.h"

#include "app/activity/results/QueltGauges.h"
#include "app/activity/results/ScoreHud.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltEffects.h"
#include "app/people/players/QueltTagFacing.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/AlongGround.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float Rim = 0.9f, Arc = 10, Centre = 3.4f - GaugeView::Tall / 2;  // of the faces, in units

// Spreads the faces over a half circle from left to right, 45 degrees apart. Centre is 3.4 - 11 =
// -7.6, so face 0 lies at (-10, -7.6), face 2 at the top at (0, 2.4) and face 4 at (10, -7.6).
Vector2 FacePlace(size_t face) {
  const float angle = (180 - 45 * static_cast<float>(face)) * ToRadians;
  return {Arc * std::cos(angle), Centre + Arc * std::sin(angle)};
}

}  // namespace

// ---- building it

GaugeView& GaugeView::OnScreen(const ScoreDef& score) {
  const float scale = DeviceManager::IsMobile() ? 7.2f : 5.4f;  // its letters are as large as others there
  UI::ScreenCard& card = UI::ScreenPlaces::Add(UI::ScreenPlace::Right, "Gauge_" + score.id, 10);
  const bool bar = score.gauge == ScoreDef::GaugeBar;
  card.body().Get<ColumnLayout>()->SetPadding({12, 12, 8, 10});
  Box& inner = Factory::Rect(card.body(), "Inner");
  Factory::Size(inner, Wide * scale, (bar ? Low : Tall) * scale);
  return card.node().Add<GaugeView>([&](GaugeView& view) {
    // The score has to be there before Build, which reads its look and sizes the parts by it.
    view.score_ = score;
    view.Build(inner.node(), scale, false);
  });
}

GaugeView& GaugeView::Over(const ScoreDef& score, QueltCharacter& character) {
  Node& node = Scenes::Active().Add("Gauge_" + score.id);
  node.Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.textSharpness = 14;
  });
  // Sizes on this canvas are in units and the scale turns them into metres: 30 units become 0.84 m
  // of width.
  node.SetLocalScale(One * Unit);
  node.Need<Box>().SetSize({Wide, Tall});
  GaugeView& view = node.Add<GaugeView>([&](GaugeView& made) {
    made.score_ = score;
    made.over_ = character;
    made.Build(node, 1, true);
  });
  QueltTagFacing::On(&node, Tall + 2.2f);
  return view;
}

Image& GaugeView::Part(Node& parent, const char* name, Vector2 size, Color colour, Vector2 place, bool round) {
  Image& image = Factory::Rect(parent, name).node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  if (round)
    image.SetSprite(UI::QueltSprites::Rounded(48))
        .SetMode(Image::Mode::Sliced)
        .SetMultiplier(48 / (std::min(size.x, size.y) * unit_ / 2));
  image.SetColor(colour);
  image.box().SetAnchors({0.5f, 0.5f}).SetSize(size * unit_).SetAnchoredPosition(place * unit_);
  return image;
}

::Label& GaugeView::Words(const char* name, float width, float size, Vector2 place, Color colour) {
  ::Label& label = Factory::Rect(*root_, name).node().Add<::Label>();
  label.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis).SetSize(size * unit_);
  label.SetAlign(AlignX::Center, AlignY::Middle).SetColor(colour);
  label.pointerTarget = false;
  label.box().SetAnchors({0.5f, 0.5f}).SetSize({width * unit_, (size + 1) * unit_}).SetAnchoredPosition(place * unit_);
  return label;
}

void GaugeView::Build(Node& root, float unit, bool plate) {
  // Part and Words use root_ and unit_, so both are set before the first of them is called.
  root_ = root;
  unit_ = unit;
  isBar_ = score_.gauge == ScoreDef::GaugeBar;
  const float high = isBar_ ? Low : Tall;
  fade_ = root.Need<Group>();
  fade_->SetBlocksHits(false);
  if (plate) {
    root.Add<UI::QueltPaper>().window = true;
    Part(root, "Rim", {Wide + Rim, high + Rim}, UI::QueltPaper::At(root, ColorRole::Border), {}).SetMultiplier(13.9f);
    Part(root, "Plate", {Wide, high}, UI::QueltPaper::At(root, ColorRole::Background), {}).SetMultiplier(16);
  }
  const Color ink = UI::QueltPaper::At(root, ColorRole::TextPrimary);
  name_ = Words("Name", Wide, 2.7f, {0, high / 2 - 2}, ink);
  if (isBar_) {
    Image& track = Part(root, "Track", {18, 2.2f}, ink.WithAlpha(0.12f), {-4, -1.4f});
    bar_ = Part(track.node(), "Fill", {2.2f, 2.2f}, ink, {});
    fill_ = bar_->box();
    value_ = Words("Value", 9, 2.6f, {10, -1.4f}, ink);
    // A bar ends here and has no faces, ring or needle. Draw branches on the same isBar_ and must
    // not touch them for a bar, nor fill_, bar_ and value_ for a dial.
    return;
  }
  for (size_t face = 0; face < faces_.size(); ++face)
    faces_[face] = Part(root, ("Face" + std::to_string(face)).c_str(), {5.2f, 5.2f}, ink, FacePlace(face), false);
  ring_ = Part(root, "Ring", {7.2f, 7.2f}, ink, FacePlace(0));
  Image& needle = Part(root, "Needle", {1, 6.4f}, ink, {0, Centre});
  needle_ = needle.box();
  // The pivot is at the lower end, so the needle turns about the hub and not about its own middle.
  needle_->SetPivot({0.5f, 0});
  Part(root, "Hub", {2.4f, 2.4f}, ink, {0, Centre});
}

void GaugeView::Follow(const ScoreDef& score, QueltCharacter* character) {
  const auto scale = [](const ScoreDef& of) { return std::tuple(of.min, of.max, of.highGood); };
  // A new range or direction moves the needle or the colours even when the value stays the same.
  // NaN equals nothing, so the standstill test in OnLateFrame fails and the gauge is drawn again.
  if (scale(score) != scale(score_)) drawn_ = NotYet;
  score_ = score;
  over_ = Ref<QueltCharacter>(character);
  if (std::string name = score.Name(); name != said_) {
    name_->SetText(name);
    said_ = std::move(name);
    drawn_ = NotYet;
  }
}

// ---- moving it

bool GaugeView::Place() {
  constexpr float Beside = 0.72f, Below = 0.32f, Usual = 1.8f;
  const bool seen = over_ && over_->Body() && over_->Shown();
  if (const float alpha = seen ? 1.0f : 0.0f; fade_->alpha() != alpha) fade_->SetAlpha(alpha);
  if (!seen) return false;
  const Node* eye = QueltViewer::Eye();
  // The side is taken from the viewer's heading, so the gauge stays on the same side of the
  // character as the viewer turns. Without an eye the character's own heading serves.
  const Vector3 side = Cross(Up, HeadingOf((eye ? *eye : over_->node()).rotation()));
  const float height = over_->Def() ? over_->Def()->body.heightM : Usual;
  // Set afresh each frame, which also takes back the sway that Draw added, so sways don't add up.
  // With a height of 1.8 m the gauge sits 1.48 m up and 0.72 m to the side.
  node().SetPosition(over_->node().position() + Up * (height - Below) + side * Beside);
  return true;
}

void GaugeView::Announce(float change) {
  // Good depends on the direction of the score: where low is good, a change of -3 is good and one
  // of +3 is bad and shakes the gauge. The caller passes no change smaller than 0.5, so zero
  // doesn't come up.
  const bool good = (change > 0) == score_.highGood;
  if (!good) shake_ = 0.45f;
  UI::QueltFloatUp::Show(*root_, ScoreHud::Change(change),
                         UI::QueltPaper::Legible(*root_, good ? QueltGauges::Good : QueltGauges::Bad),
                         Vector2{11.4f, over_ ? 4.0f : 0.0f} * unit_, (over_ ? 4.2f : 3.0f) * unit_);
}

void GaugeView::OnLateFrame() {
  constexpr float Worth = 0.5f;  // smaller changes add up until they are told together
  // While its character is unseen, a gauge stops here and keeps its old values; what changed
  // meanwhile is announced once it is seen again.
  if (score_.id.empty() || (over_ && !Place())) return;
  const float target = QueltGauges::ShownValue(score_.id), step = Clock::RealDelta();
  // The first value is taken as it is, so a new gauge neither announces it nor runs up to it.
  if (std::isnan(shown_)) shown_ = told_ = target;
  if (std::abs(target - told_) >= Worth) {
    Announce(target - told_);
    told_ = target;
  }
  if (shown_ != target) {
    if (std::abs(target - shown_) > 0.01f && pulse_ <= 0) pulse_ = 1;
    // The speed follows the range: from 0 to 100 it is 140 a second, so a full sweep takes about
    // 0.7 s. The lower limit of 1 keeps the value moving when min and max are equal.
    const float range = std::max(1.0f, score_.max.value_or(100) - score_.min.value_or(0)), most = range * 1.4f * step;
    shown_ = std::abs(target - shown_) <= most ? target : shown_ + (target > shown_ ? most : -most);
  }
  // Tested before pulse and shake are reduced, so the frame in which they reach 0 is still drawn
  // and leaves the gauge at rest.
  if (shown_ == drawn_ && pulse_ <= 0 && shake_ <= 0) return;  // it stands still
  pulse_ = std::max(pulse_ - 2.5f * step, 0.0f);
  shake_ = std::max(shake_ - step, 0.0f);
  Draw();
}

void GaugeView::Draw() {
  drawn_ = shown_;
  const float share = score_.Share(shown_), good = score_.Goodness(shown_);
  // As pulse_ falls from 1 to 0 in 0.4 s, the sine rises and falls once: the size is 1 at both
  // ends and 1.08 halfway.
  const float pulse = 1 + 0.08f * std::sin(pulse_ * 180 * ToRadians);
  const Color tone = QueltGauges::Tone(good);
  const float sway = shake_ * std::sin(55 * static_cast<float>(Clock::RealTime()));
  if (over_)
    node().SetPosition(node().position() + node().rotation() * Vector3{sway * 1.6f * Unit, 0, 0});
  else
    root_->SetLocalScale(One * pulse * (1 + sway * 0.05f));
  if (isBar_) {
    // The fill is stretched by its anchors, so a share of 0.25 covers 4.5 of the 18 units of the
    // track.
    fill_->SetAnchors({0, 0}, {share, 1}).SetOffsetMin({0, 0}).SetOffsetMax({0, 0});
    fill_->node().SetActive(share > 0);
    bar_->SetColor(tone);
    value_->SetText(QueltGauges::Percent(score_, shown_));
    return;
  }
  name_->SetText(
      UI::QueltLoc::Get("common.labelValue", {said_, ScoreHud::Words(score_, QueltGauges::ShownValue(score_.id))}));
  // Share 0 points left at 90 degrees, 0.5 straight up and 1 right at -90.
  needle_->node().SetLocalRotation(Quaternion::Around(Forward, 90 - 180 * share));
  // Where low is good, the moods and the lit place are both mirrored: goodness 0.9 rounds to mood
  // 4, which then stands at place 0, on the left.
  const int nearest = std::clamp(Numbers::RoundToInt(good * 4), 0, 4), now = score_.highGood ? nearest : 4 - nearest;
  for (int i = 0; i < 5; ++i) {
    const int mood = score_.highGood ? i : 4 - i;
    Image& face = *faces_[static_cast<size_t>(i)];
    UI::QueltIconSprites::Set(&face, QueltGauges::Faces[static_cast<size_t>(mood)]);
    const Color mooded = UI::QueltPaper::Legible(*root_, QueltGauges::Tone(static_cast<float>(mood) * 0.25f));
    face.SetColor(mooded.WithAlpha(i == now ? 1 : 0.4f));
    face.node().SetLocalScale(One * (i == now ? 1.25f * pulse : 1));
  }
  ring_->SetColor(tone.WithAlpha(0.28f));
  ring_->box().SetAnchoredPosition(FacePlace(static_cast<size_t>(now)) * unit_);
  ring_->node().SetLocalScale(One * pulse);
}

}  // namespace Quelt::Creator
