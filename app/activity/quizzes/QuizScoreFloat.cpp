/*
 * Floats a short result on a pill over whoever asked, over a thing used lately, or in front of the
 * eyes, and lets it rise and fade until it removes itself. Show replaces the one before and then
 * calls Build, Anchor and Place in this order: Place needs the parts and the time of birth from
 * Build, and the spot from Anchor. After that Place runs late in each frame.
 */
#include "app/activity/quizzes/QuizScoreFloat.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/LettersInRoom.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/AlongGround.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr int ScoreOrder = 610;
constexpr float Above = 0.3f, Before = 1.7f, Higher = 0.15f;          // metres
constexpr float UsedWithin = 600, BesideOne = 0.6f, Aside = 0.2588f;  // seconds, metres, the cosine of 75 degrees

Color ToneOf(QuizScoreFloat::Tone tone) {
  switch (tone) {
    case QuizScoreFloat::Tone::Passed: return CreatorUI::C(ColorRole::Success, {0.2f, 0.83f, 0.6f, 1});
    case QuizScoreFloat::Tone::Short: return CreatorUI::C(ColorRole::Warning, {0.98f, 0.75f, 0.14f, 1});
    case QuizScoreFloat::Tone::Waiting: return CreatorUI::C(ColorRole::Accent, {0.13f, 0.83f, 0.93f, 1});
    case QuizScoreFloat::Tone::Plain: break;
  }
  return {1, 1, 1, 0.55f};
}

const Node* Feet() {
  const PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  // Null only if there is neither a player nor an eye, so whoever has tested the eye may use this
  // without a test.
  return player ? &player->node() : QueltViewer::Eye();
}

}  // namespace

void QuizScoreFloat::Show(const std::string& words, Tone tone, const std::string& unit) {
  if (showing_) DestroyNow(showing_->node());
  Node& node = Scenes::Kept().Add("QueltQuizScoreFloat");
  node.Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.SetOrder(ScoreOrder);
    canvas.textSharpness = 4;
  });
  node.Need<Box>().SetSize({420, 140});
  auto& shown = node.Add<QuizScoreFloat>();
  showing_ = shown;
  shown.Build(words, tone, unit);
  shown.Anchor();
  // Done once right away, so that it has its place and size before its first late frame.
  shown.Place();
}

void QuizScoreFloat::Build(const std::string& words, Tone tone, const std::string& unit) {
  group_ = node().Add<Group>();
  // It starts unseen, and Place fades it in. It takes no hits, so what lies behind it can still be
  // pointed at.
  group_->SetAlpha(0);
  group_->SetBlocksHits(false);
  group_->SetInteractable(false);
  Box& pill = Factory::Rect(node(), "Pill");
  Image& plate = pill.node().Add<Image>();
  plate.SetSprite(UI::QueltSprites::Rounded(60)).SetMode(Image::Mode::Sliced).SetColor({0.04f, 0.06f, 0.09f, 0.82f});
  Factory::Row(pill, 16, {40, 40, 16, 18}, Align::MiddleCenter);
  pill.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  Image& edge = Factory::Rect(pill, "Edge").Fill().node().Add<Image>();
  edge.SetSprite(UI::QueltSprites::RoundedOutline(60, 4)).SetMode(Image::Mode::Sliced).SetColor(ToneOf(tone));
  CreatorUI::Loose(edge);
  for (Image* part : {&plate, &edge}) part->pointerTarget = false;
  const auto add = [&](const char* name, float letters, const std::string& text) {
    Label& label = Factory::Rect(pill, name).node().Add<Label>();
    label.SetSize(letters).SetBold(true).SetWrap(false).SetAlign(AlignX::Center, AlignY::Middle).SetText(text);
    label.pointerTarget = false;
  };
  add("Score", 64, words);
  if (!unit.empty()) add("Unit", 34, unit);
  pill_ = pill.node();
  UI::QueltOnTop::Apply(&node());
  born_ = Clock::RealTime();
}

// The nearest character that one looks at. Whoever stands right beside one counts in any case. The answer is needed at
// once, so lines tell who is seen, not a picture.
Node* QuizScoreFloat::Asker() {
  const Node *eye = QueltViewer::Eye(), *feet = Feet();
  if (!eye) return nullptr;
  const Vector3 ahead = AlongGround(eye->rotation() * Forward);
  Node* best = nullptr;
  // This shrinks to the distance of each match, so only nearer ones get as far as the line of
  // sight, which is tested last.
  float reach = AskerReach;
  for (const QueltCharacter* character : QueltCharacter::Present()) {
    Node* body = character->Body();
    if (!body || !body->shown()) continue;
    const Vector3 way = AlongGround(body->position() - feet->position());
    const float distance = way.Length();
    if (distance >= reach) continue;
    // Measured along the ground. Somebody 2 metres away and 80 degrees to the side has a cosine of
    // 0.17, below 0.2588, and is passed over. When one looks straight up or down there is no
    // direction to compare, so the angle isn't tested.
    if (distance > BesideOne && ahead.Length() > 0.01f && Dot(ahead.Unit(), way.Unit()) < Aside) continue;
    constexpr float Around = 0.5f;  // metres: what is there belongs to them
    const Bounds area = QueltSight::DrawnArea(body);
    // A quarter of the height above the middle: 1.35 metres for a body of 1.8 that stands on the
    // ground. The line ends half a metre short of it, so that what they hold or stand behind
    // closely doesn't hide them.
    const Vector3 chest = area.center() + Up * (area.size().y / 4), from = eye->position();
    if (Presence::Of(*body) != Presence::Here ||
        !QueltSight::Line(from, chest + (from - chest).Unit() * Around, &character->node()))
      continue;
    best = body;
    reach = distance;
  }
  return best;
}

void QuizScoreFloat::Anchor() {
  anchor_ = Asker();
  if (!anchor_) {
    Node* used = WorldPointerListener::UsedRecently(UsedWithin);
    const Node* feet = Feet();
    if (used && (!feet || (used->position() - feet->position()).Length() < AskerReach)) anchor_ = used;
  }
  if (anchor_) {
    const Bounds area = QueltSight::DrawnArea(anchor_.Get());
    // From the anchor's own position to 0.3 metres above the top of what is drawn. For a body of
    // 1.8 metres with its position at the feet that is 0.9 + 0.9 + 0.3 = 2.1. It is measured once,
    // so later movements of the body don't make the pill bob.
    lift_ = area.center() - anchor_->position() + Up * (area.size().y / 2 + Above);
    fixed_ = anchor_->position() + lift_;
  } else if (const Node* eye = QueltViewer::Eye()) {
    fixed_ = eye->position() + eye->rotation() * Forward * Before + Up * Higher;
  }
}

void QuizScoreFloat::OnLateFrame() { Place(); }

void QuizScoreFloat::Place() {
  const auto age = static_cast<float>(Clock::RealTime() - born_);
  if (age >= Seconds) return Destroy(node());
  // The lower of two ramps, one up from birth and one down to the end, so they can't add up or
  // jump where they meet.
  group_->SetAlpha(std::min(std::clamp(age / FadeIn, 0.0f, 1.0f), std::clamp((Seconds - age) / FadeOut, 0.0f, 1.0f)));
  // Grows within a quarter of a second, fast at first: at 0.125 seconds pop is 1 - 0.5³ = 0.875,
  // which makes the scale 0.9775.
  const float pop = 1 - std::pow(1 - std::clamp(age * 4, 0.0f, 1.0f), 3.0f);
  pill_->SetLocalScale(One * (0.82f + 0.18f * pop));
  // If the anchor goes away, fixed_ still holds its last spot, and the pill ends its time there.
  if (anchor_) fixed_ = anchor_->position() + lift_;
  // The rise slows down towards the end: after half the time it has done three quarters of the
  // way.
  const float rest = 1 - age / Seconds;
  const Vector3 place = fixed_ + Up * ((1 - rest * rest) * Rise);
  node().SetPosition(place);
  const Camera* camera = QueltViewer::Camera();
  if (!camera) return;
  const Node* eye = &camera->node();
  const Vector3 view = place - eye->position();
  const float away = UI::LettersInRoom::SeemsAway(*camera, view.Length());
  // Right at the eye there is no direction to look along, so the last rotation stays. In a headset
  // it turns towards the eye's position; on a screen it takes the camera's rotation and so lies
  // parallel to the picture.
  if (view.Length() > 0.01f)
    node().SetRotation(DeviceManager::IsHeadset() ? Quaternion::Looking(view, Up) : eye->rotation());
  // Up to ReadingDistance it keeps its true size; beyond, it grows with the distance, twice as
  // large at twice as far, so the letters stay as large to the eye.
  node().SetLocalScale(One * (MetresPerUnit * std::max(1.0f, away / ReadingDistance)));
  if (!DeviceManager::IsHeadset())  // whoever it floats over may be speaking
    node().Need<UI::ClearOfCards>().Keep(*pill_->Get<Box>(), *camera,
                                         {.aside = 3, .down = 0, .up = 6, .offWords = true});
  // Measured last, since the area on the screen depends on the position, rotation and scale set
  // above.
  const std::optional<Rect> seen = camera ? UI::ClearOfCards::AreaOf(*pill_->Get<Box>(), *camera) : std::nullopt;
  place_.Stand(seen ? FromShare(*seen, camera->Area()) : Rect(), view.Length());
}

}  // namespace Quelt::Creator
