/*
 * Builds the tour's card as a canvas in the world, fills it with one step at a time and keeps it
 * before the eyes of its reader. Its buttons only raise events; whoever made the card decides what
 * leaving or skipping means. Each late frame it works out whether the card may stay, and otherwise
 * glides it to a place ahead, or beside whatever it must not hide. A window that is open in front
 * takes precedence over the light which a step points at. Showing a step forgets that light, so it
 * has to be given afterwards.
 */
#include "app/classroom/tours/QueltTourCardVR.h"

#include "app/interface/kit/KeyLine.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltThemed.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "base/AlongGround.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/canvas/RayModule.h"
#include "engine/interface/graphics/OverWorld.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Scene.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace Quelt::Tutorial {

namespace {

Image& Icon(Node& parent, std::string_view name, ColorRole role) {
  Image& icon = Factory::Rect(parent, "Icon").node().Add<Image>();
  // The picture takes no pointer, so that it doesn't get in the way of what it lies on.
  icon.pointerTarget = false;
  icon.node().Add<QueltThemedImage>().SetRole(role);
  QueltIconSprites::Set(&icon, name);
  Factory::Size(icon, 22, 22);
  return icon;
}

}  // namespace

QueltTourCardVR& QueltTourCardVR::Create() { return Scenes::Active().Add("QueltTourCardVR").Add<QueltTourCardVR>(); }

void QueltTourCardVR::OnCreate() {
  node().layer = static_cast<uint8_t>(Layers::Number("UI"));
  node().Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.SetOrder(50);
    canvas.textSharpness = 2;
  });
  node().Need<Box>().SetSize({500, 300});
  // At this scale the card's 480 units are about 0.55 metres wide.
  node().SetLocalScale(One * Scale);
  node().Add<RayTester>();
  OverWorld::Set(node(), true);  // whoever looks at a picture stands close to its wall
  node().Add<QueltPaper>().window = true;
  Image& card = Factory::Panel(node(), "Card", ColorRole::Background, 20);
  card.box().SetAnchors({0.5f, 0.5f}).SetSize({480, 200});
  Factory::Column(card, 12, {24, 24, 20, 20});
  // The height of 200 is only a start: the card grows and shrinks with its text and keys.
  card.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  Image& edge = Factory::Outline(card, "Edge", ColorRole::BorderStrong, 20, 2);
  Factory::Stretch(edge.box());
  // The outline covers the whole card. If the layout counted it, it would take a place in the
  // column, like a line of text.
  edge.node().Need<LayoutSize>().SetIgnored(true);
  card_ = card.node();
  BuildHeader(card);
  line_ = Factory::Text(card, "Line", TextRole::Heading);
  Box& keys = Factory::Rect(card, "Keys");
  Factory::Row(keys, 8);
  Factory::Size(keys, -1, 42, 1);
  keys_ = keys.node();
  progress_ = ProgressBar::Add(card, "Progress");
  BuildFooter(card);
  // It jumps to its place at once, or it would come gliding from wherever the node was made.
  Place(true);
}

void QueltTourCardVR::BuildHeader(Node& card) {
  Box& header = Factory::Rect(card, "Header");
  Factory::Row(header, 10);
  Factory::Size(header, -1, 28, 1);
  icon_ = Icon(header, "school", ColorRole::TextSecondary);
  Label& eyebrow = Factory::Text(header, "Eyebrow", TextRole::Overline, "tutorial.ui.worldTour", "", Align::MiddleLeft);
  eyebrow.SetUpperCase(true);
  if (auto* style = eyebrow.node().Get<QueltThemedText>()) style->SetColor(ColorRole::TextSecondary);
  Factory::Size(eyebrow, -1, 22, 1);
  eyebrow_ = eyebrow;
  counter_ = Factory::Text(header, "Counter", TextRole::Caption, "", "", Align::MiddleRight);
  Factory::Size(*counter_, 110, 22);
}

void QueltTourCardVR::BuildFooter(Node& card) {
  Box& footer = Factory::Rect(card, "Footer");
  Factory::Row(footer, 10, {}, Align::MiddleRight);
  Factory::Size(footer, -1, 44, 1);
  Factory::Button(footer, "Leave", "tutorial.ui.leaveTour", ButtonVariant::Ghost, ControlSize::Small)
      .clicked.Listen(this, [this] { LeaveRequested(); });
  QueltButton& skip =
      Factory::Button(footer, "SkipStep", "tutorial.ui.skipStep", ButtonVariant::Secondary, ControlSize::Small);
  skip.clicked.Listen(this, [this] { StepSkipRequested(); });
  skip.ShowPicture("skip_next");
  skipStep_ = skip.node();
}

// ---- what it says

void QueltTourCardVR::Show(const CoachCard& content) {
  node().SetActive(true);
  light_.reset();
  skipStep_->SetActive(content.showSkipStep);
  LocalizedText::Say(line_.Get(), "tutorial." + content.lineId);
  LocalizedText::Say(eyebrow_.Get(), content.eyebrowKey.empty() ? "tutorial.ui.worldTour" : content.eyebrowKey);
  QueltIconSprites::Set(icon_.Get(), content.icon.empty() ? "school" : content.icon);
  counter_->node().SetActive(content.total > 0);
  LocalizedText::Say(counter_.Get(), "tutorial.ui.step", {content.step, content.total});
  // Step 3 of 12 fills a quarter. With a total of 0 the counter is hidden, and the 1 here prevents
  // a division by zero.
  progress_->GlideTo(static_cast<float>(content.step) / static_cast<float>(std::max(content.total, 1)));
  FillKeys(content.keys);
  Tween::StopAll(*card_);
  card_->SetLocalScale(One * 0.94f);
  Tween::ScaleTo(*card_, 1, 0.25f).SetEase(Ease::OutBack).InRealTime();
}

// The old caps have to go at once, since the loop ends only when no child is left. A key may have
// a picture, a label or both; its turn is in degrees.
void QueltTourCardVR::FillKeys(const std::vector<KeyCap>& keys) {
  while (!keys_->children().empty()) DestroyNow(*keys_->children().front());
  keys_->SetActive(!keys.empty());
  for (const KeyCap& key : keys) {
    Image& cap = KeyLine::Cap(*keys_, 40);
    if (!key.icon.empty())
      Icon(cap, key.icon, ColorRole::TextPrimary).node().SetLocalRotation(Quaternion::Around(Forward, key.turn));
    if (!key.label.empty())
      Factory::Text(cap, "Label", TextRole::BodyStrong, key.TextKey(), key.label, Align::MiddleCenter);
  }
}

void QueltTourCardVR::Celebrate() {
  Tween::StopAll(*card_);
  // A growth from Show may have been stopped halfway, and the punch should start from full size.
  card_->SetLocalScale(One);
  Tween::PunchScale(*card_, One * 0.05f, 0.35f, 6, 0.7f).InRealTime();
}

// ---- where it is

namespace {

// What somebody has open before them is nearer than the card, and would hide it.
struct Ahead {
  const Node* window = nullptr;
  float apart = 0;  // degrees from its middle, at which the whole card is seen beside it
};
// The wrist menu comes first, then the virtual screen. Without either, the window is null and
// Place turns to the light of the step.
Ahead WindowAhead() {
  const QueltWristMenu* menu = QueltWristMenu::Instance.Get();
  if (menu && menu->shown() == QueltWristMenu::Shown::Front) return {&menu->node(), 30};
  const QueltVirtualScreen* screen = QueltVirtualScreen::Instance.Get();
  return screen && screen->IsShowing() ? Ahead{&screen->Panel()->node(), 40} : Ahead{};
}

// In degrees: 0 along z, 90 along x.
float YawOf(Vector3 way) { return std::atan2(way.x, way.z) / ToRadians; }

// Where a card must not stand, as it would hide what it speaks of: from there, the nearest way for the card that lies
// beside it. Near the middle it stays on its side, or it would swing to and fro with the head.
struct Beside {
  static constexpr float Slack = 4, Middle = 8;  // degrees
  float light, card, heading, apart;

  // The slack keeps a card that has just been moved aside from counting as hidden again: with 22
  // degrees apart, it is hidden only below 18.
  bool IsHidden() const { return std::abs(WrapDegrees(card - light)) < apart - Slack; }
  Vector3 Way(Vector3 ahead) const {
    const float off = WrapDegrees(heading - light);
    if (std::abs(off) >= apart) return ahead;
    // With the light at 0 and a heading of 10, the card goes to 22. With a heading of 3 and the
    // card at -20, it goes to -22, though the head is turned the other way.
    const float side = std::abs(off) > Middle ? off : WrapDegrees(card - light);
    return Quaternion::Around(Up, light + (side < 0 ? -apart : apart)) * Forward;
  }
};

}  // namespace

// The heading must lie along the ground and have a length of 1, as it serves both for the angle
// and for the place. Distances and angles leave out height; the place itself is 0.12 metres below
// the eyes.
std::optional<Vector3> QueltTourCardVR::Wanted(Vector3 eyes, Vector3 heading, Vector3 card, bool following,
                                               const std::optional<Vector3>& light, float apart) {
  constexpr float Slack = 0.6f;  // metres nearer or farther than it should be
  const Vector3 way = AlongGround(card - eyes);
  const float far = way.Length();
  // A card right at the eyes has no direction, so its angle is 0; its distance moves it anyway.
  // The clamp is there because rounding can bring the cosine just past 1, where acos has no
  // answer.
  const float angle = far > 1e-5f ? std::acos(std::clamp(Dot(heading, way) / far, -1.0f, 1.0f)) / ToRadians : 0;
  std::optional<Beside> beside;  // what is nearer than the card stands before it
  if (const Vector3 there = light ? AlongGround(*light - eyes) : Vector3(); there.Length() > Distance)
    beside = {YawOf(there), YawOf(way), YawOf(heading), apart};
  const bool hides = beside && beside->IsHidden();
  // A resting card stays while it is within 32 degrees and between 0.7 and 1.9 metres away. One
  // that is on its way gets a new place each time, or it would stop right at the edge of that
  // range.
  if (!following && !hides && angle <= FollowAngle && std::abs(far - Distance) <= Slack) return {};
  return eyes + (beside ? beside->Way(heading) : heading) * Distance - Up * Drop;
}

void QueltTourCardVR::Place(bool snap) {
  constexpr float Rate = 4, There = 0.03f;
  const Camera* view = Camera::Main();
  if (!view) return;
  const Node& eyes = view->node();
  const Vector3 from = eyes.position(), ahead = HeadingOf(eyes.rotation());
  const auto [window, apart] = WindowAhead();
  const std::optional<Vector3> wanted =
      window ? Wanted(from, ahead, node().position(), following_ || snap, from + (window->position() - from) * 3, apart)
             : Wanted(from, ahead, node().position(), following_ || snap, light_);
  if (wanted) {
    // The share depends on the time passed, so the glide is equally fast at any frame rate: 0.02
    // seconds cover about 8 percent of what is left. Real time keeps it moving while the scene's
    // clock stands still.
    const float share = snap ? 1 : Clamp01(1 - std::exp(-Rate * Clock::RealDelta()));
    node().SetPosition(Lerp(node().position(), *wanted, share));
    // It follows until it is within 3 centimetres. The colons are needed, as the card's own
    // constant Distance hides the function.
    following_ = ::Distance(node().position(), *wanted) > There;
  }
  // This is done even when the card stays, so that it keeps facing eyes that move around it.
  node().SetRotation(Quaternion::Looking(node().position() - eyes.position()));
}

}  // namespace Quelt::Tutorial
