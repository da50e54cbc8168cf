/*
 * Starts the short tweens by which panels fade, rise, slide, pop and shake, and runs the endless
 * drift of a background picture. A starter stops the tweens on its target, then either answers
 * with a running tween or, under reduced motion, goes without one. Movements that push a box off
 * its place for a moment note that place in a list kept for the run, and later movements look
 * there first. So the place has to be read before the old tween is stopped, and noted once the new
 * one exists.
 */
#include "app/interface/kit/QueltMotion.h"

#include "app/interface/kit/QueltTheme.h"
#include "app/interface/screen/QueltScreen.h"
#include "base/PerRun.h"
#include "base/data/Settings.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

namespace {

// Only a negative value gives way to the usual one; 0 is kept and asks for no duration.
float Or(float seconds, float usual) { return seconds < 0 ? usual : seconds; }

// The pointer to member picks one duration from the current theme. It is looked up on each call,
// so a change of theme counts from the next movement on; without a theme the defaults of Motion
// serve.
float Duration(float QueltTheme::Motion::* field) {
  static const QueltTheme::Motion usual;
  QueltTheme* theme = QueltThemes::Current();
  return theme ? theme->motion.*field : usual.*field;
}

// A group that is switched off places nothing, so it counts as none.
LayoutGroup* Arranger(Node* node) {
  LayoutGroup* group = node ? node->Get<LayoutGroup>() : nullptr;
  return group && group->enabled() ? group : nullptr;
}

// A list that placed the box takes over again when the movement is done.
Tween& HandBack(Tween& tween, Box& box, Box* list) {
  if (!list) return tween;
  // The list is held by a Ref and tested at the end, because it may be gone before the tween is
  // done.
  return tween.OnDone({&box, [list = Ref<Box>(list)] {
                         if (list) Layout::Mark(list->node());
                       }});
}

// Boxes that are away from their place only for a moment. A movement that begins while another still runs goes by the
// place, not by where the box happens to be: a panel that is opened again and again stays where it belongs.
struct Away {
  Ref<Tween> moving;
  Ref<Box> box;
  Vector2 place;
  float reach;  // further off, somebody else has given it another place
};
PerRun<std::vector<Away>> away;

Vector2 PlaceOf(const Box& box) {
  // Notes whose tween or box is gone are dropped first, so a finished movement can't decide the
  // place any more.
  std::erase_if(*away, [](const Away& one) { return !one.moving || !one.box; });
  Vector2 now = box.anchoredPosition();
  for (const Away& one : *away) {
    // A box at home at y 0 that rises from -24 has a reach of 24: seen at -10 it still answers 0,
    // but put at 100 by other code it answers 100. The 0.01 allows for rounding at the start,
    // where the distance equals the reach.
    if (one.box == &box && (now - one.place).Length() <= one.reach + 0.01f) return one.place;
  }
  return now;
}

// A list has put it in its place by now, if one does.
Vector2 SettledPlaceOf(Box& box, Box*& list) {
  // If laying out moved the box, a list has just placed it and the new position is right. If
  // nothing moved, it may still be on its way, so the notes are asked.
  Vector2 before = box.anchoredPosition();
  list = QueltMotion::SettleLayout(&box);
  return box.anchoredPosition() == before ? PlaceOf(box) : box.anchoredPosition();
}

// Needs a tween that already runs: a note with an empty one is thrown out at the next look.
void ComesBack(Box& box, Vector2 place, float reach, const Ref<Tween>& moving) {
  away->push_back({moving, box, place, reach});
}

}  // namespace

Vector2 QueltMotion::GoalOf(const Box& box) { return away->empty() ? box.anchoredPosition() : PlaceOf(box); }

bool QueltMotion::Reduced() { return Settings::Int(ReducedMotionPref) == 1; }
void QueltMotion::SetReduced(bool reduced) {
  Settings::SetInt(ReducedMotionPref, reduced);
  Settings::Save();
}

float QueltMotion::Fast() { return Duration(&QueltTheme::Motion::fast); }
float QueltMotion::Normal() { return Duration(&QueltTheme::Motion::normal); }
float QueltMotion::Slow() { return Duration(&QueltTheme::Motion::slow); }

// The group is made invisible at once, so it stays hidden through the delay too.
Ref<Tween> QueltMotion::FadeIn(Group* group, float seconds, float delay) {
  if (!group) return nullptr;
  Tween::StopAll(*group);
  bool reduced = Reduced();
  group->SetAlpha(reduced ? 1 : 0);
  if (reduced) return nullptr;
  return Tween::FadeTo(*group, 1, Or(seconds, Normal())).SetDelay(delay).SetEase(Ease::OutCubic).InRealTime();
}

// The alpha isn't reset first, unlike in FadeIn. Switching off the node waits for the end of the
// fade, or happens at once under reduced motion.
Ref<Tween> QueltMotion::FadeOut(Group* group, bool deactivate, float seconds) {
  if (!group) return nullptr;
  Tween::StopAll(*group);
  if (Reduced()) {
    group->SetAlpha(0);
    if (deactivate) group->node().SetActive(false);
    return nullptr;
  }
  Tween& tween = Tween::FadeTo(*group, 0, Or(seconds, Fast())).SetEase(Ease::InCubic).InRealTime();
  if (deactivate) tween.OnDone({group, [group] { group->node().SetActive(false); }});
  return tween;
}

Ref<Tween> QueltMotion::Rise(Box* box, float distance, float delay, float seconds) {
  if (!box) return nullptr;
  Group& group = box->node().Need<Group>();
  Box* list = nullptr;
  // Has to come before StopAll, since the note of a running movement only counts while its tween
  // lives.
  Vector2 place = SettledPlaceOf(*box, list);
  Tween::StopAll(*box);
  Tween::StopAll(group);
  if (Reduced()) {
    group.SetAlpha(1);
    box->SetAnchoredPosition(place);
    return nullptr;
  }
  float length = Or(seconds, Normal() * 1.6f);
  group.SetAlpha(0);
  // With a distance of 24 and a place at y 100 the box starts at 76; a negative distance lets it
  // come down from above.
  box->SetAnchoredPosition(place - Vector2{0, distance});
  Tween& fade = Tween::FadeTo(group, 1, length).SetEase(Ease::OutCubic).InRealTime();
  Tween& move = Tween::MoveTo(*box, place, length).SetEase(Ease::OutCubic).InRealTime();
  // Fade and movement are joined, so one delay holds for both and the caller gets a single tween
  // to wait for or stop.
  Tween& both = HandBack(Tween::Together(*box, {fade, move}).SetDelay(delay).InRealTime(), *box, list);
  ComesBack(*box, place, std::abs(distance), both);
  return both;
}

Ref<Tween> QueltMotion::Pop(Node* node, float strength) {
  if (!node || Reduced()) return nullptr;
  Tween::StopAll(*node);
  // A pop that was cut short may have left the node enlarged, so it starts again from One. A node
  // with another scale at rest would lose it here.
  node->SetLocalScale(One);
  return Tween::PunchScale(*node, One * strength, Normal(), 6, 0.6f).InRealTime();
}

Ref<Tween> QueltMotion::ScaleTo(Node* node, float scale, float seconds) {
  if (!node) return nullptr;
  Tween::StopAll(*node);
  if (Reduced()) {
    node->SetLocalScale(One * scale);
    return nullptr;
  }
  return Tween::ScaleTo(*node, scale, Or(seconds, Fast())).SetEase(Ease::OutQuad).InRealTime();
}

// Makes no note of the place itself; QueltSlideIn, which uses it to bring a box home, adds one.
Ref<Tween> QueltMotion::MoveTo(Box* box, Vector2 position, float seconds) {
  if (!box) return nullptr;
  Tween::StopAll(*box);
  if (Reduced()) {
    box->SetAnchoredPosition(position);
    return nullptr;
  }
  return Tween::MoveTo(*box, position, Or(seconds, Normal())).SetEase(Ease::OutCubic).InRealTime();
}

Ref<Tween> QueltMotion::Nudge(Box* box) {
  if (!box || Reduced()) return nullptr;
  constexpr float Far = 10;
  // Taken before the old shake is stopped, and restored below, so that repeated nudges don't carry
  // the box away from its place.
  Vector2 place = PlaceOf(*box);
  Tween::StopAll(*box);
  box->SetAnchoredPosition(place);
  Tween& shaking = Tween::Shake(*box, {Far, 0}, 0.35f, 12, 90).InRealTime();
  ComesBack(*box, place, Far, shaking);
  return shaking;
}

Ref<Tween> QueltMotion::ColorTo(Graphic* graphic, const Color& color, float seconds) {
  if (!graphic) return nullptr;
  Tween::StopAll(*graphic);
  if (Reduced()) {
    graphic->SetColor(color);
    return nullptr;
  }
  return Tween::ColorTo(*graphic, color, Or(seconds, Fast())).SetEase(Ease::OutQuad).InRealTime();
}

// Climbs as long as each parent has an active layout group. For a box in a row in a column on a
// plain panel the answer is the column; if the direct parent arranges nothing it is null, even if
// a group stands higher up.
Box* QueltMotion::LayoutRootAbove(Box* box) {
  Node* root = nullptr;
  for (Node* above = box ? box->node().parent() : nullptr; Arranger(above); above = above->parent()) root = above;
  return root ? root->Get<Box>() : nullptr;
}

Box* QueltMotion::SettleLayout(Box* box) {
  Box* root = LayoutRootAbove(box);
  if (root) Layout::Rebuild(root->node());
  return root;
}

// ---- sliding in

void QueltSlideIn::OnEnable() {
  Box& box = node().Need<Box>();
  // Points from the place towards the edge: from the right with a distance of 48, the box starts
  // 48 to the right of its place.
  Vector2 way = from == Edge::Right  ? Vector2{1, 0}
                : from == Edge::Left ? Vector2{-1, 0}
                : from == Edge::Top  ? Vector2{0, 1}
                                     : Vector2{0, -1};
  Box* list = nullptr;
  Vector2 place = SettledPlaceOf(box, list);
  box.SetAnchoredPosition(place + way * distance);
  // Empty under reduced motion; MoveTo has then already put the box in its place.
  if (Ref<Tween> moving = QueltMotion::MoveTo(&box, place)) {
    HandBack(*moving, box, list);
    ComesBack(box, place, std::abs(distance), moving);
  }
  QueltMotion::FadeIn(&node().Need<Group>());
}

// ---- parallax

void QueltParallax::OnCreate() {
  // Read once, and all later offsets are added to these two, so nothing accumulates. A position
  // that other code sets afterwards is overwritten by the next late frame.
  home_ = node().Need<Box>().anchoredPosition();
  baseScale_ = node().localScale();
}

void QueltParallax::OnEnable() {
  if (QueltMotion::Reduced()) return;
  // Each loop writes only its phase; OnLateFrame turns both phases into position and scale. The
  // tween keeps a reference to a member, and OnDisable stops it.
  auto loop = [this](Live<float>& phase, float seconds) -> Ref<Tween> {
    *phase = 0;
    return Tween::Change(*this, 0, 1, seconds, [&phase](float share) { *phase = share; })
        .SetEase(Ease::InOutSine)
        .Forever()
        .InRealTime();
  };
  *driftTween_ = loop(drift_, driftDuration);
  *breathTween_ = loop(breathing_, breathDuration);
}

Vector2 QueltParallax::WantedLean() const {
  auto width = static_cast<float>(QueltScreen::Width()), height = static_cast<float>(QueltScreen::Height());
  Mouse* mouse = Mouse::Current();
  if (pointerDistance <= 0 || width <= 0 || height <= 0 || !mouse || mouse->position().x < 0) return {};
  Vector2 at = mouse->position();
  // Runs from -1 to 1 across the screen: a mouse at three quarters of the width gives 0.5, and
  // with a pointerDistance of 16 a lean of -8, away from it.
  return Vector2{std::clamp(at.x / width * 2 - 1, -1.0f, 1.0f), std::clamp(at.y / height * 2 - 1, -1.0f, 1.0f)} *
         -pointerDistance;
}

void QueltParallax::OnLateFrame() {
  if (QueltMotion::Reduced()) return;
  // Covers a share of the remaining way: at 0.02 seconds and an easing of 2.5 that is 5 percent.
  // The clamp keeps a long frame from overshooting.
  lean_ = Lerp(lean_, WantedLean(), Clamp01(Clock::RealDelta() * pointerEasing));
  float side = Clamp01(*drift_) * 2 - 1;
  node().Get<Box>()->SetAnchoredPosition(home_ + lean_ + Vector2{side, -0.4f * side} * driftDistance);
  // The picture is drawn larger the further it may move. With the defaults the factor goes from
  // about 1.053 to 1.113 as it breathes.
  node().SetLocalScale(baseScale_ * (1 + (driftDistance + pointerDistance) / 760 + 2 * breath * Clamp01(*breathing_)));
}

void QueltParallax::OnDisable() {
  // Empty if reduced motion kept the loops from starting.
  if (*driftTween_) (*driftTween_)->Stop();
  if (*breathTween_) (*breathTween_)->Stop();
  node().Get<Box>()->SetAnchoredPosition(home_);
  node().SetLocalScale(baseScale_);
}

}  // namespace Quelt::UI
