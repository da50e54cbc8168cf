#include "app/people/players/QueltTagFacing.h"

#include <limits>

#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/LettersInRoom.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/avatars/TopOfHead.h"
#include "app/people/players/LetsNamesPast.h"
#include "app/people/players/OwnBack.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "base/AlongGround.h"
#include "base/PerRun.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/interface/graphics/Label.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

using Quelt::UI::ClearOfCards, Quelt::UI::LettersInRoom;

namespace {

PerRun<std::vector<QueltTagFacing*>> all;
PerRun<std::vector<Vector3>> faces;     // that names keep clear of in this frame
PerRun<std::vector<Vector3>> replaced;  // places whose prompt says enough
PerRun<std::optional<Vector3>> talker;  // nobody else has a name in this frame
PerRun<std::vector<Rect>>
    sayings;  // what nearer people say in place of their names, and oneself; shares of the picture

// On which a name would seem to be theirs, and nearer names; as such shares, too.
struct TakenArea {
  Rect area;
  float away = 0;  // metres
};
PerRun<std::vector<TakenArea>> heads;

// What a name keeps off, up to so many metres from the eye.
const std::vector<Rect>& TakenWithin(float away) {
  static std::vector<Rect> taken;  // its room serves the next look
  taken = *sayings;
  for (const TakenArea& head : *heads) {
    if (head.away <= away) taken.push_back(head.area);
  }
  return taken;
}

// Between one name and that below it, in heights of a name, and how far a lift brings them apart.
constexpr float Air = 0.12f, Apart = 1.15f;
constexpr float Sway = 0.5f;  // metres that somebody at the limit may step to and fro
constexpr int Hidden = 3;     // looks in a row at somebody who can't be seen

}  // namespace

// Works when everybody, and the camera, stands where this frame shows them.
struct QueltTagFacing::Driver final : Component {
  static constexpr int Order = 10000;
  Live<std::vector<QueltTagFacing*>> shown;
  Live<size_t> turn;

  void OnLateFrame() override {
    LookAround();
    faces->clear();
    replaced->clear();
    talker->reset();
  }

  void LookAround() {
    constexpr float Beyond = 0.5f;           // metres behind oneself: one's own name may stand over one's head
    constexpr float AirOverOneself = 0.05f;  // of the picture's height: somebody else's name there would name oneself
    Camera* eye = Camera::Main();
    if (!eye) return;
    shown->clear();
    for (QueltTagFacing* tag : *all) {
      if (tag->canvas_ && tag->Face(*eye)) shown->push_back(tag);
    }
    std::ranges::sort(*shown, {}, [](const QueltTagFacing* tag) { return tag->distance_; });
    sayings->clear();
    heads->clear();
    for (const QueltTagFacing* tag : *shown) {
      if (const std::optional<Rect> head = tag->Head(*eye)) heads->push_back({*head, tag->distance_});
    }
    std::optional<Rect> back = DeviceManager::IsHeadset() ? std::nullopt : OwnBack::SeenBy(*eye);
    if (back) heads->push_back({{back->x, back->y, back->width, back->height + AirOverOneself}});
    const float beyond =
        back ? Beyond + Distance(eye->node().position(), PlayerNetworkSetup::Instance->node().position()) : 0;
    for (size_t i = 0; i < shown->size(); ++i) {
      QueltTagFacing& tag = *(*shown)[i];
      if (back && tag.distance_ > beyond) sayings->push_back(*std::exchange(back, std::nullopt));
      tag.wanted_ = 0;
      if (std::optional<Rect> band = tag.Band(*eye)) Settle(tag, *band, std::span(*shown).first(i), FaceOf(tag, *eye));
      tag.FindRoom(*eye, Clock::RealDelta());
      tag.Lift(Clock::RealDelta());
      tag.GiveWay(*eye, Clock::RealDelta());
      if (tag.head_ && !tag.IsSilent()) heads->push_back({ShareOf(tag.screen_, eye->Area()), tag.distance_});
    }
    // At most one ray in each frame.
    for (size_t i = 0; i < shown->size(); ++i) {
      if ((*shown)[++*turn % shown->size()]->LookForWalls(eye->node())) break;
    }
  }

  // In pixels: a nearer name there would seem to be theirs. Who has lost their name for it gets it back once there is
  // some air.
  static Rect FaceOf(const QueltTagFacing& tag, const Camera& eye) {
    const Rect head = FromShare(tag.Head(eye).value_or(Rect()), eye.Area());
    const Vector2 size = head.size() * (tag.crowded_ ? 0.8f : 0.5f);
    return {head.center().x - size.x / 2, head.center().y - size.y / 2, size.x, size.y};
  }

  // Nearer ones stay. Names of people behind them are gone: higher up, they would seem to be somebody else's. Those of
  // things go up until they are free, but not to the lamps.
  static void Settle(QueltTagFacing& tag, Rect band, std::span<QueltTagFacing* const> nearer, const Rect& face) {
    constexpr float Highest = 0.6f;  // metres above where it belongs
    constexpr float Back = 0.4f;     // heights of free air with which it comes back: both may sway
    const float metres = std::max(tag.Rise() * tag.root_->node().worldScale().y, 0.01f);
    const int most = DeviceManager::IsHeadset() ? MostLifts
                     : tag.head_                ? 0
                                                : std::clamp(static_cast<int>(Highest / metres), 1, MostLifts);
    const float bottom = band.y;
    int lifts = 0;
    const auto covers = [&](const QueltTagFacing* other) {
      const float air = (tag.head_ && tag.crowded_ ? Back : Air) * band.height;
      return !other->IsSilent() &&
             (Overlap({band.x, band.y - air, band.width, band.height + 2 * air}, other->screen_) ||
              (face.width > 0 && Overlap(face, other->screen_)));
    };
    while (lifts < most && std::ranges::any_of(nearer, covers)) {
      ++lifts;
      band.y = bottom + static_cast<float>(lifts) * Apart * band.height;
    }
    tag.crowded_ = !DeviceManager::IsHeadset() && lifts == most && std::ranges::any_of(nearer, covers);
    tag.wanted_ = static_cast<float>(lifts);
    tag.screen_ = band;
  }
};

QueltTagFacing* QueltTagFacing::On(Node* node, float step) {
  if (!node) return nullptr;
  QueltTagFacing& tag = node->Need<QueltTagFacing>();
  tag.step_ = step;
  if (tag.canvas_) return &tag;
  tag.canvas_ = Ref<Canvas>(node->Below<Canvas>());
  if (!tag.canvas_) return &tag;
  tag.root_ = tag.canvas_->node().Need<Box>();
  tag.height_ = std::max(tag.root_->height(), 1.0f);
  tag.fullSize_ = tag.root_->node().localScale();
  for (Label* words : tag.root_->node().AllBelow<Label>()) tag.words_ = *words;  // the last one is no sign
  tag.fade_ = tag.root_->node().Need<Group>();
  tag.fade_->SetBlocksHits(false);
  tag.fade_->SetInteractable(false);
  constexpr float Close = 4;  // metres before it in which no post or lamp hides it
  tag.over_ = tag.canvas_->Root().node().Need<OverWorld>();
  tag.over_->within = DeviceManager::IsHeadset() ? Close : 0;
  tag.over_->SetEnabled(!DeviceManager::IsHeadset());
  return &tag;
}

void QueltTagFacing::OnEnable() {
  all->push_back(this);
  if (!Scenes::Kept().Find("QueltTagFacing")) Scenes::Kept().Add("QueltTagFacing").Add<Driver>();
}

void QueltTagFacing::OnDisable() { std::erase(*all, this); }

bool QueltTagFacing::Face(const Camera& eye) {
  node().SetRotation(eye.node().rotation());
  home_ = node().position();
  distance_ = Distance(eye.node().position(), home_);
  bool seen = !hiddenForMe_ && distance_ > goneWithin && !Quiet::Now();  // names don't belong into films
  canvas_->SetEnabled(seen);
  if (!seen) {
    nextLook_ = 0;
    return false;
  }
  const Vector3 size = fullSize_ * Growth(eye);
  if ((size - root_->node().localScale()).LengthSquared() > 1e-10f) root_->node().SetLocalScale(size);
  fade_->SetAlpha(clear_ * Clamp01((distance_ - goneWithin) / (fadeFrom - goneWithin)));
  far_ = !DeviceManager::IsHeadset() && step_ > 0 && saying_.width == 0 &&
         LettersInRoom::SeemsAway(eye, distance_) > LettersInRoom::Farthest + (far_ ? 0 : Sway) && !IsPointedAt(eye);
  if (head_ && !DeviceManager::IsHeadset()) GoToHead(eye);
  return true;
}

// A gap in metres would be wide over near heads, and nothing over far ones.
void QueltTagFacing::GoToHead(const Camera& eye) {
  const Vector3 over = eye.ToScreen(TopOfHead::Over(eye, *head_)), here = eye.ToScreen(home_);
  if (over.z <= 0 || here.z <= 0) return;
  const float half = std::min(step_, height_) / 2 * root_->node().worldScale().y;
  const Vector3 foot = eye.ToWorld({over.x, over.y, here.z});
  node().SetPosition(foot + eye.node().rotation() * Up * half);
}

std::optional<Rect> QueltTagFacing::Head(const Camera& eye) const {
  constexpr float Half = 0.13f, Tall = 0.34f;  // metres: down to the chin
  if (!head_ || far_ || hidden_ >= Hidden) return std::nullopt;
  const Vector3 top = eye.ToScreen(*head_);
  if (top.z <= 0) return std::nullopt;
  const float half = eye.ToScreen(*head_ + eye.node().rotation() * Right * Half).x - top.x, tall = half * Tall / Half;
  return ShareOf({top.x - half, top.y - tall, 2 * half, tall}, eye.Area());
}

float QueltTagFacing::Growth(const Camera& eye) const {
  if (DeviceManager::IsHeadset()) return std::min(distance_ / FullSizeFrom, 1.0f);
  const Node* parent = root_->node().parent();
  const float size = words_ ? words_->format().size : height_ / 2;
  const float letters = size * fullSize_.y * (parent ? parent->worldScale().y : 1);
  return LettersInRoom::HeightAt(eye, node().position()) / std::max(letters, 0.001f);
}

// At whom it names.
bool QueltTagFacing::IsPointedAt(const Camera& eye) const {
  constexpr float Tall = 2.1f, Half = 0.4f;  // metres
  const Vector3 top = eye.ToScreen(node().position());
  const float metre = top.z > 0 ? eye.ToScreen(node().position() + eye.node().rotation() * Right).x - top.x : 0;
  return LettersInRoom::ArePointedAt(
      eye, {top.x - Half * metre, top.y - Tall * metre, 2 * Half * metre, (Tall + Half) * metre});
}

std::optional<Rect> QueltTagFacing::Band(const Camera& eye) const {
  Vector3 lifted = root_->node().rotation() * Up * (Rise() * shift_ * root_->node().worldScale().y);
  Vector2 least{1e9f, 1e9f}, most{-1e9f, -1e9f};
  for (Vector3 corner : root_->Corners()) {
    Vector3 seen = eye.ToScreen(corner - lifted);
    if (seen.z <= 0) return std::nullopt;
    least = {std::min(least.x, seen.x), std::min(least.y, seen.y)};
    most = {std::max(most.x, seen.x), std::max(most.y, seen.y)};
  }
  float height = (most.y - least.y) * Clamp01(step_ / height_);
  // A label is far wider than most names: it would push others up that are nowhere near the name.
  const Box& plate = Plate();
  const float share = &plate == root_.Get() ? 1 : plate.width() * plate.node().localScale().x / root_->width();
  const float width = (most.x - least.x) * share;
  return Rect{(least.x + most.x - width) / 2, (least.y + most.y - height) / 2, width, height};
}

const Box& QueltTagFacing::Plate() const {
  const Box* widest = nullptr;
  for (const Node* part : root_->node().children()) {
    const Box* box = part->active() ? part->Get<Box>() : nullptr;
    if (box && box->width() > (widest ? widest->width() : 0)) widest = box;
  }
  return widest ? *widest : *root_;
}

float QueltTagFacing::Rise() const { return Apart * std::min(step_, height_); }

void QueltTagFacing::Lift(float delta) {
  shift_ += std::clamp(wanted_ - shift_, -6 * delta, 6 * delta);
  const Vector2 pivot{0.5f - aside_.x / std::max(root_->width(), 1.0f), 0.5f - (shift_ * Rise() + aside_.y) / height_};
  if (pivot != root_->pivot()) root_->SetPivot(pivot);
}

// Out from under cards, bars and the edge of the screen, but never so far that it would seem to be somebody else's.
void QueltTagFacing::FindRoom(const Camera& eye, float delta) {
  constexpr double Every = 0.15;  // seconds
  constexpr float Glide = 14, Still = 0.05f;
  const double now = Clock::RealTime();
  if (DeviceManager::IsHeadset()) return;
  if (now >= nextLook_) {
    saying_ = Rect();  // also for who is behind the camera now
    const Box& plate = Plate();
    const Vector2 size = plate.size() * (&plate == root_.Get() ? 1 : plate.node().localScale().x);
    std::optional<Rect> seen = ClearOfCards::AreaOf(plate, eye);
    if (seen && size.x > 0 && size.y > 0) {
      seen->x -= aside_.x / size.x * seen->width;
      seen->y -= aside_.y / size.y * seen->height;
      const bool isSaying = step_ > 0 && size.y > 1.5f * step_;
      ClearOfCards::Ways ways{.aside = 0.4f,
                              .down = 0,
                              .up = 1,
                              .orNone = true,
                              .last = {wantedAside_.x / size.x, wantedAside_.y / size.y}};
      std::optional<Vector2> way;
      const bool isName = head_ && !isSaying;
      if (isName) {
        ways.notOn = TakenWithin(std::numeric_limits<float>::max());
        way = ClearOfCards::WayOut(*seen, ways);
      }
      // It may hide who stands further away, but never seems to be the name of somebody nearer: it stays over its head.
      if (!isName) ways.aside = 0.6f;
      ways.down = 2;
      ways.notOn = isName ? TakenWithin(distance_) : *sayings;
      if (!way) way = ClearOfCards::WayOut(*seen, ways);
      const std::optional<Rect> head = Head(eye);
      if (head && head->top() < 0) way.reset();  // whom it names is below the picture
      hasRoom_ = way.has_value();
      if (way) wantedAside_ = {way->x * size.x, way->y * size.y};
      if (nextLook_ == 0 || clear_ == 0) aside_ = wantedAside_;
      if (isSaying && way)
        saying_ = {seen->x + way->x * seen->width, seen->y + way->y * seen->height, seen->width, seen->height};
    }
    const bool isFree =
        seen && seen->x >= 0 && seen->right() <= 1 && seen->top() <= 1 && ClearOfCards::ShowsRoom(*seen);
    nextLook_ = hasRoom_ && !isFree && wantedAside_ != Vector2() ? now : now + Every;  // they may walk on
  }
  if (saying_.width > 0) sayings->push_back(saying_);
  const Vector2 left = wantedAside_ - aside_;
  aside_ = left.Length() < Still ? wantedAside_ : aside_ + left * std::min(Glide * delta, 1.0f);
}

// A name goes with whom it belongs to, and is never cut. Whose head is hidden has none: a thin post doesn't do that.
bool QueltTagFacing::LookForWalls(const Node& eye) {
  constexpr double Every = 0.4, Soon = 0.1;                     // seconds
  constexpr float Farthest = 20, Below = 0.35f, Aside = 0.25f;  // metres; beyond the first, heads have no names
  constexpr float Middle = 0.17f, Cheek = 0.11f;                // from the top of a head, and from its middle
  const double now = Clock::RealTime();
  if (now < nextSight_) return false;
  const float side = (head_ ? Cheek : Aside) * std::array{0, -1, 1}[static_cast<size_t>(hidden_ % 3)];
  const Vector3 head = (head_ ? *head_ - Up * Middle : home_ - Up * Below) + eye.rotation() * Right * side;
  const bool seen = distance_ < Farthest && LetsNamesPast::Between(eye.position(), head, Below);
  hidden_ = seen ? 0 : hidden_ + 1;
  nextSight_ = now + (seen || hidden_ >= 2 * Hidden ? Every : Soon);
  if (DeviceManager::IsHeadset()) over_->SetEnabled(seen);
  return true;
}

void QueltTagFacing::KeepClear(Vector3 face) {
  if (!all->empty()) faces->push_back(face);
}

void QueltTagFacing::Replace(Vector3 named) {
  if (!all->empty()) replaced->push_back(named);
}

void QueltTagFacing::NameOnly(Vector3 who) {
  if (!all->empty()) *talker = who;
}

bool QueltTagFacing::IsSilent() const {
  if (DeviceManager::IsHeadset()) return false;
  constexpr float Leans = 0.35f;  // metres along the ground; who talks moves their head
  const bool isBystander = head_ && saying_.width == 0 && *talker && FlatDistance(**talker, home_) > Leans;
  return crowded_ || far_ || hidden_ >= Hidden || isBystander || IsReplaced();
}

bool QueltTagFacing::IsReplaced() const {
  constexpr float Same = 0.5f;  // metres along the ground, from their feet to their head
  return step_ > 0 && std::ranges::any_of(*replaced, [&](Vector3 one) { return FlatDistance(one, home_) < Same; });
}

void QueltTagFacing::GiveWay(const Camera& eye, float delta) {
  constexpr float Fade = 0.2f, Calm = 0.5f;  // seconds: what it makes way for may come and go many times in one of them
  const bool inTheWay = IsSilent() || LiesOverFace(eye, screen_) || LiesBehindPrompt(screen_) || !hasRoom_ ||
                        (step_ > 0 && Quelt::UI::WordsInRoom::LieUnder(screen_));
  free_ = inTheWay ? 0 : free_ + delta;
  const bool comes = !inTheWay && (clear_ == 1 || free_ > Calm);  // it is there or not, and never stays half seen
  clear_ = IsReplaced() ? 0 : Clamp01(clear_ + (comes ? delta : -delta) / Fade);  // no rest of it beside a prompt
  place_.Stand(clear_ > 0 && !IsSilent() ? screen_ : Rect(), distance_);
}

bool QueltTagFacing::LiesOverFace(const Camera& eye, const Rect& name) const {
  constexpr float Half = 0.14f, Apart = 0.5f;  // metres: of a face; nobody's own name is so far before or behind them
  return std::ranges::any_of(*faces, [&](Vector3 face) {
    if (std::abs(Distance(eye.node().position(), face) - distance_) < Apart) return false;
    const Vector3 middle = eye.ToScreen(face), side = eye.ToScreen(face + eye.node().rotation() * Right * Half);
    const float half = side.x - middle.x;
    return middle.z > 0 && Overlap(name, {middle.x - half, middle.y - half, 2 * half, 2 * half});
  });
}

// Half a name behind one can't be read. Who is gone for it only comes back once there is some air between them: both
// may sway.
bool QueltTagFacing::LiesBehindPrompt(const Rect& name) const {
  const float air = clear_ < 1 ? name.height / 4 : 0;
  const Rect around = Grown(name, air);
  return place_.IsUnder(around, Quelt::UI::RoomLabel::Rank::Prompt);
}
