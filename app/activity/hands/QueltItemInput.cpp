/*
 * Offers one deed with an item at a time through a prompt, and does it on the prompt, a key, a
 * click, a tap or by walking into things. Available works out the offer afresh whenever the prompt
 * asks, and leaves it in offer_, about_, aimed_ and putInto_, from which Act, PutInBag and
 * LookCloser work. With an empty hand the thing comes from Best, with a full one it is a drop spot
 * or the floor. OnFrame handles touch, keys and presses besides, and actedAt_ keeps a press that
 * Act has answered from being answered again.
 */
#include "app/activity/hands/QueltItemInput.h"

#include "app/activity/cards/QueltInfoInput.h"
#include "app/activity/hands/ItemLookCloser.h"
#include "app/activity/hands/QueltItemHands.h"
#include "app/activity/hunts/QueltHunt.h"
#include "app/activity/items/ItemLooks.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/spots/SpotLabel.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/sound/QueltUISound.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/players/MyFeet.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/ClickableThing.h"
#include "app/people/pointing/InteractableFocus.h"
#include "app/people/pointing/QueltGrowPrompt.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/people/pointing/ViewAngle.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "base/BoxDistance.h"
#include "engine/input/Cursor.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using UI::PlayNotice, UI::QueltUICue, UI::QueltUISound, UI::ToastKind;

namespace {
constexpr double LookEvery = 0.1;  // seconds

// Loose items block nobody's way, so other pointers pass through them.
const Node* LooseThingAt(Vector2 pixel) {
  const Camera* camera = QueltViewer::Camera();
  if (!camera) return nullptr;
  // Triggers are skipped unless they belong to a lying item or one in a spot, and so are people.
  // Any other collider in front still wins, so an item behind a wall is not found.
  const auto nearest =
      Physics::Nearest(camera->Through(pixel), InteractableFocus::Sight,
                       {Physics::Filter::Usual, Physics::Filter::Count}, [](const Collider& one) {
                         const Node& node = one.node();
                         return (!one.trigger() || node.Above<QueltLyingItem>() || node.Above<QueltSpotItem>()) &&
                                !node.Above<PlayerNetworkSetup>() && !QueltWorldClicks::Passes(one);
                       });
  return nearest ? &nearest->collider->node() : nullptr;
}

const Node* LooseThingPointedAt() {
  if (!DeviceManager::IsDesktop() || !Mouse::Current()) return nullptr;
  const Vector2 at = Mouse::Pointer();
  // A free cursor may be over the interface, and then the press belongs to that. A locked one
  // points into the room, so the interface isn't asked.
  return Cursor::Locked() || !Hits::First(at) ? LooseThingAt(at) : nullptr;
}

// By a click, or by a tap that has used nothing else.
const Node* LooseThingPressed() {
  if (!DeviceManager::IsMobile())
    return Mouse::Current() && Mouse::Current()->WentDown() ? LooseThingPointedAt() : nullptr;
  const InteractableFocus& focus = InteractableFocus::Now;
  // A tap is answered one frame late and only then: one in frame 100 counts in frame 101, so it
  // can't be heard twice.
  if (focus.clickFrame != Clock::Frame() - 1) return nullptr;
  const QueltInteractable* used = QueltInteractable::Focused();
  const bool isUsed =
      focus.clicked && ((used && focus.clicked->IsBelow(used->Target())) || ClickableThing(focus.clicked.Get()));
  return isUsed ? nullptr : LooseThingAt(focus.downAt);
}

// On a phone, by a tap on it.
bool HeldLooksCloser() {
  // Hand() is used without a check, so something must be held before this is called.
  const auto def = QueltBag::Hand()->Def();
  return DeviceManager::IsMobile() && def && def->lookCloser;
}

}  // namespace

// The pointer leads into about_, which Available empties each time it runs, so it should not be
// kept.
const ItemUnit* QueltItemInput::LookedAt() { return Instance && Instance->about_ ? &*Instance->about_ : nullptr; }

bool QueltItemInput::Free() {
  return QueltCreatorNet::Online() && !EditMode::IsOn() && QueltViewer::Eye() && !(*QueltItemRoom::HandsBusy)();
}

void QueltItemInput::OnCreate() {
  Instance = this;
  spot_ = node().AddChild("ItemPromptSpot");
  prompt_ = QueltFlatGrab::AimPrompt(*spot_, [](Node& thing) { return Takeable{.node = thing}.Area(); });
  prompt_->promptKey = "items.prompt.take";
  prompt_->available = {this, &QueltItemInput::Available};
  prompt_->useWithOf = {this, [this](std::string& word) { word = aimed_.item ? aimed_.item->UseWith() : ""; }};
  prompt_->Interacted.Listen(this, &QueltItemInput::Act);
}

// ---- what is offered

void QueltItemInput::Say(Offer offer, const std::string& name) {
  struct Words {
    const char *key, *icon;
  };
  // Rows are picked by the number of the offer, so their order must follow that of Offer.
  static constexpr Words All[]{{"items.prompt.take", "front_hand"},    {"items.prompt.take", "front_hand"},
                               {"items.prompt.toBag", "inventory_2"},  {"items.prompt.collect", "inventory_2"},
                               {"items.prompt.found", "check_circle"}, {"items.prompt.putOn", "download"},
                               {"items.prompt.giveTo", "front_hand"},  {"items.prompt.putDown", "download"}};
  offer_ = offer;
  // offer_ is set before this return because Available clears it each time. said_ and saidName_
  // remember what the prompt shows, so its text is set only when it changes.
  if (said_ == offer && saidName_ == name) return;
  said_ = offer;
  saidName_ = name;
  const Words& words = All[static_cast<size_t>(offer)];
  const char* key = offer == Offer::Take && !name.empty() ? "items.prompt.takeThing" : words.key;
  prompt_->SetPrompt(key, words.icon, name.empty() ? UI::QueltLoc::Arguments() : UI::QueltLoc::Arguments{name});
}

void QueltItemInput::Available(bool& may) {
  // All but aimed_ is cleared, so an early return below leaves nothing on offer. aimed_ outlives
  // the call while the hand is empty, because Best is not run each time and favours the thing
  // found before.
  may = false;
  offer_ = Offer::None;
  about_.reset();
  putInto_ = nullptr;
  if (!Free()) {
    aimed_ = {};
  } else if (QueltBag::Hand()) {
    aimed_ = {};
    OfferHeld(may);
  } else {
    OfferAimed(may);
  }
}

// To put it down is always possible, so everything else that could be used comes first.
void QueltItemInput::OfferHeld(bool& may) {
  // The hands put things down by themselves in a headset. may stays false and about_ empty, so
  // there is no prompt.
  if (QueltItemHands::On()) return;
  putInto_ = QueltDropSpot::InReach();
  prompt_->comesLast = !putInto_;
  prompt_->SetHint(!putInto_ && HeldLooksCloser() ? "items.hint.putOrLook" : "");
  if (putInto_) {
    prompt_->target = putInto_->node();
    Say(putInto_->Person() ? Offer::GiveTo : Offer::PutOn, putInto_->ShownName());
  } else {
    // If the held item has no picture in the room, the prompt hangs on the person instead. With
    // neither, nothing is offered.
    Node* held = ItemLooks::HeldBy(QueltItemRoom::MyActor());
    const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
    prompt_->target = held ? held : me ? &me->node() : nullptr;
    Say(Offer::PutDown);
  }
  if (!prompt_->target) return;
  about_ = *QueltBag::Hand();
  spot_->SetPosition(
      label_.Beside(putInto_ ? putInto_->Own() : Takeable{.node = prompt_->target}.Area(), prompt_->PromptTransform()));
  may = true;
}

void QueltItemInput::OfferAimed(bool& may) {
  const double now = Clock::RealTime();
  // Only the search is spared between looks. The words, the hint and the place of the prompt are
  // still worked out on each call.
  if (now >= nextBest_) {
    aimed_ = Best();
    nextBest_ = now + LookEvery;
  }
  if (!aimed_) return;
  // A thing sought in a hunt keeps its prompt in a headset too, while other things are left to the
  // hands there.
  const bool sought = aimed_.item && QueltHunt::IsClickTarget(*aimed_.item);
  if (!sought && QueltItemHands::On()) return;
  prompt_->comesLast = false;
  prompt_->target = aimed_.node;
  about_ = aimed_.Unit();
  const auto def = about_->Def();
  // The first match wins: a sought item is found, not taken, even if touch would collect it. An
  // item without a definition ends up as Take, without a name.
  const Offer offer = sought                    ? Offer::Found
                      : def && def->carry.touch ? Offer::Collect
                      : def && !def->carry.hand ? Offer::ToBag
                                                : Offer::Take;
  Say(offer, offer == Offer::Take && def ? def->Name() : "");
  const auto* script = aimed_.node->Get<WorldPointerListener>();
  const bool both = script && script->HasClick() && script->UsableHere();
  prompt_->SetHint(both ? "items.hint.takeOrUse" : "");
  spot_->SetPosition(label_.Beside(aimed_.Area(), prompt_->PromptTransform()));
  may = true;
}

// The thing under the pointer comes first, also while the pointer is on its way from there to a button for it. Then
// comes what a guide leads to, then what one merely looks towards.
Takeable QueltItemInput::Best() {
  const Node* eye = QueltViewer::Eye();
  if (!eye) return {};
  const std::optional<Vector3> feet = MyFeet();
  const Vector3 chest = feet ? *feet + Up * ChestHeight : eye->position();
  const Node* pointed = LooseThingPointedAt();
  // The lowest score wins. These ranks are negative and angles are never below 0, so a thing
  // merely looked towards can't beat a guided one, nor that one the thing just pointed at.
  constexpr float PointedScore = -1, LeftScore = -0.75f, GuidedScore = -0.5f;
  constexpr double ToButton = 1.2;  // seconds
  // For 1.2 seconds after it was last pointed at, the thing offered keeps its lead, so the pointer
  // can cross other things on its way to the button.
  const bool hasLeft = Clock::RealTime() < pointedAt_ + ToButton;
  constexpr float Stays = 6;  // degrees: of two things in about the same direction, the one offered is the one taken
  Takeable best;
  float least = std::numeric_limits<float>::max();
  Takeable::Each(chest, FarAway, false, [&](const Takeable& thing) {
    const Bounds area = thing.Area();
    if (least <= PointedScore || Distance(NearestIn(area, chest), chest) > Reach) return;
    float score = PointedScore;
    if (!QueltInteractable::PointedAt(*thing.node) && !(pointed && pointed->IsBelow(*thing.node))) {
      const float angle = ViewAngle::To(*eye, area.center());
      const bool guided = QueltInteractable::IsWanted(*thing.node);
      const bool left = hasLeft && thing.node == aimed_.node;
      // Large things get more room, as half their own angle is added to AimAngle. Something at the
      // person's feet counts even if the view is not turned to it.
      const bool meant = guided || left || angle <= ViewAngle::Half(*eye, area) + AimAngle ||
                         (feet && QueltSight::LiesBefore(*feet, *eye, area));
      // The thing already offered at 20 degrees scores 14, so another has to be within less than
      // 14 to replace it. Without this, the offer would flicker between neighbours.
      score = left ? LeftScore : guided ? GuidedScore : std::max(angle - (thing.node == aimed_.node ? Stays : 0), 0.0f);
      if (!meant || score >= least) return;
      // Asked last, so only for a thing that would win. What is pointed at needs no such test.
      if (!QueltSight::Noticed(thing.node.Get(), area)) return;
    }
    best = thing;
    least = score;
  });
  // An exact comparison is right here, since least was given this very constant.
  if (least == PointedScore) pointedAt_ = Clock::RealTime();
  return best;
}

void QueltItemInput::Use() {
  // Free() is asked again, as the offer may stem from a moment before edit mode or something else
  // got in the way.
  if (Instance && Instance->about_ && Free()) Instance->Act();
}

void QueltItemInput::Act() {
  // Noted even if nothing comes of it, so that HearPress and the tap handlers leave the next frame
  // alone.
  actedAt_ = Clock::Frame();
  if (QueltBag::Hand()) {
    if (putInto_)
      putInto_->PutHand();
    else
      QueltItemRoom::PutDownHand();
  } else if (offer_ == Offer::Found && aimed_.item) {
    QueltHunt::ClickFind(*aimed_.item);
  } else if (aimed_) {
    aimed_.Take(false);
  }
}

// ---- by walking into things

// Once each time that one comes near: what couldn't be taken then isn't later, while one stands there.
void QueltItemInput::Touch() {
  constexpr float Knee = 0.5f, HighestAside = 1.2f;  // metres
  const std::optional<Vector3> feet = MyFeet();
  // Forgetting all touches means that things one still stands at count as new once the hands are
  // free again.
  if (!Free() || !feet || !Takeable::Allowed()) return touching_.clear();
  const Vector3 at = *feet + Up * Knee;
  // Goes through a copy, since taking an item may change the list of those present.
  for (QueltItem* item : std::vector(QueltItem::Present())) {
    if (!item->Def() || !item->TakenByTouch()) continue;
    bool near = Distance(item->node().position(), at) < FarAway;
    if (near) {
      const Vector3 way = NearestIn(Takeable{.node = item->node()}.Area(), at) - at;
      // Sideways and height are measured apart. With the knee at 0.5 m, the nearest point of the
      // item may be from 0.7 m below the feet to 1.7 m above them.
      near = std::hypot(way.x, way.z) <= TouchReach && std::abs(way.y) < HighestAside;
    }
    // The insert comes before the questions whether the item is shown and can be taken. One that
    // fails them is thus marked as well, and tried again only after the person has stepped away.
    if (!near)
      touching_.erase(item->Id());
    else if (touching_.insert(item->Id()).second && item->ShownForMe() && item->TakeableNow())
      QueltItemRoom::Take(*item, true, true);
  }
}

// ---- keys and clicks

bool QueltItemInput::HasActed() const { return actedAt_ == Clock::Frame() - 1; }

// A press on something that could be taken shall not seem to be lost. On a phone, nothing lies under a pointer until
// one taps: what is offered so far may lie beside it.
void QueltItemInput::HearPress() {
  if (HasActed() || QueltWorldClicks::Blocked() || !Free()) return;
  const Node* pressed = LooseThingPressed();
  const std::optional<Vector3> feet = MyFeet();
  if (!pressed || !feet) return;
  const Vector3 chest = *feet + Up * ChestHeight;
  Takeable meant;
  // Searches as far as the press can see, well past what can be taken, so that a thing out of
  // reach can be told from a press on nothing.
  Takeable::Each(chest, InteractableFocus::Sight, false, [&](const Takeable& thing) {
    if (pressed->IsBelow(*thing.node)) meant = thing;
  });
  if (!meant) return;
  if (Distance(NearestIn(meant.Area(), chest), chest) > Reach) return PlayNotice::ShowKey("interact.comeCloser");
  if (!DeviceManager::IsMobile()) return;
  // Puts the tapped thing in place of the one offered, and delays the next search, or OfferAimed
  // would call Best and replace it again. OfferAimed then sets the offer that Act carries out.
  aimed_ = meant;
  nextBest_ = Clock::RealTime() + LookEvery;
  bool may = false;
  OfferAimed(may);
  if (may) Act();
}

void QueltItemInput::Keys() {
  if (DeviceManager::IsHeadset()) return;
  const bool bag = Keyboard::WentDown("q", Key::Q),
             closer = Keyboard::WentDown("r", Key::R) && !QueltInfoInput::Aiming();  // there, R reads a card
  if ((!bag && !closer) || Editing::EditTypingFocus::Active() || QueltWorldClicks::Blocked() || !Free()) return;
  if (bag) PutInBag();
  if (closer) LookCloser();
}

void QueltItemInput::OfferAlso(const std::vector<QueltWorldPrompt::Deed>& deeds) {
  if (Node* prompt = Instance ? Instance->prompt_->PromptTransform() : nullptr)
    prompt->Get<QueltWorldPrompt>()->SetDeeds(deeds);
}

void QueltItemInput::LookCloser() {
  if (const ItemUnit* about = LookedAt()) ItemLookCloser::Show(*about);
}

// What lies in a drop spot is only taken into the hand.
bool QueltItemInput::FitsBag() {
  const ItemUnit* about = LookedAt();
  const auto def = about ? about->Def() : nullptr;
  // A unit in about_ implies that Instance is set, so it needs no check. An item without a
  // definition counts as fitting, as in PutInBag.
  return about && !Instance->aimed_.inSpot && (!def || def->carry.bag);
}

void QueltItemInput::PutInBag() {
  // What is held goes first; only an empty hand sends the thing aimed at straight to the bag. A
  // hunt's find is left out, as it is to be found, not taken.
  if (const ItemUnit* held = QueltBag::Hand()) {
    const auto def = held->Def();
    if (def && !def->carry.bag) return PlayNotice::ShowKey("items.bag.notThis");
    if (!QueltBag::Stow()) return PlayNotice::ShowKey("items.bag.full", ToastKind::Warning);
    QueltUISound::Play(QueltUICue::Click);
  } else if (Instance && Instance->about_ && Instance->offer_ != Offer::Found) {
    Instance->aimed_.Take(true);
  }
}

// On a phone, nothing lies under a pointer until one taps: the place offered so far may be the one beside it.
bool QueltItemInput::PutWhereTapped() {
  const InteractableFocus& focus = InteractableFocus::Now;
  Node* tapped = focus.clickFrame == Clock::Frame() - 1 ? focus.clicked.Get() : nullptr;
  if (!tapped || !DeviceManager::IsMobile() || !Free() || ClickableThing(tapped)) return false;
  QueltDropSpot* spot = QueltDropSpot::InReach(tapped);
  // A tap on the spot already offered is left to the prompt, or the item might be put there twice.
  // The tap must also be on the spot itself, not merely near it.
  if (!spot || putInto_ == spot || !tapped->IsBelow(spot->node())) return false;
  spot->PutHand();
  return true;
}

// Phones have no key for it.
bool QueltItemInput::LookWhereTapped() {
  constexpr float Finger = 0.03f;  // of the picture's height
  const InteractableFocus& focus = InteractableFocus::Now;
  const Camera* eye = QueltViewer::Camera();
  Node* held = ItemLooks::HeldBy(QueltItemRoom::MyActor());
  if (!held || !eye || HasActed() || focus.clickFrame != Clock::Frame() - 1 || !HeldLooksCloser() || !Free())
    return false;
  const Bounds area = Takeable{.node = *held}.Area();
  // The second point lies a quarter of the box's diagonal to the right as the camera sees it, so
  // the gap between the two gives the item's radius in pixels. If that is 50 in a picture 1000
  // high, a tap up to 80 pixels from the middle counts.
  const Vector3 middle = eye->ToScreen(area.center()),
                side = eye->ToScreen(area.center() + eye->node().rotation() * Right * (area.size().Length() / 4));
  const float reach = side.x - middle.x + Finger * eye->Area().height;
  if (middle.z <= 0 || (Vector2{middle.x, middle.y} - focus.downAt).Length() > reach) return false;
  ItemLookCloser::Show(*QueltBag::Hand());
  return true;
}

// A press on the place where it belongs shall not seem to be lost, either.
void QueltItemInput::HearPressOnPlace() {
  const ItemUnit* held = QueltBag::Hand();
  if (!held || HasActed() || putInto_ || QueltWorldClicks::Blocked() || !Free()) return;
  const Node* pressed = LooseThingPressed();
  const auto isMeant = [&](const QueltDropSpot* spot) {
    // Full() is not asked here, so that a full spot is still found and gets its own notice.
    // pressed is used unchecked, hence the search below runs only if there is one.
    return spot->Shown() && !spot->Person() && pressed->IsBelow(spot->node()) && spot->Accepts(*held);
  };
  const auto& spots = QueltDropSpot::Present();
  const auto meant = pressed ? std::ranges::find_if(spots, isMeant) : spots.end();
  if (meant == spots.end()) return;
  if ((*meant)->Full()) return PlayNotice::ShowKeyWith("items.spot.full", ToastKind::Info, {(*meant)->ShownName()});
  PlayNotice::ShowKey("interact.comeCloser");
}

void QueltItemInput::OnFrame() {
  if (Clock::RealTime() >= nextTouch_) {
    nextTouch_ = Clock::RealTime() + LookEvery;
    Touch();
  }
  Keys();
  // Asked after Keys, which may just have put the item into the bag. The calls in the other branch
  // rely on a held item, and each runs only if the one before had no use for the tap.
  if (!QueltBag::Hand())
    HearPress();
  else if (!LookWhereTapped() && !PutWhereTapped())
    HearPressOnPlace();
  SpotLabel::Prompted = Ref<Node>(putInto_ && prompt_->IsShowing() ? &putInto_->node() : nullptr);
}

}  // namespace Quelt::Creator
