/*
 * Decides whether the card of a thing may be opened, offers the ways to open it and keeps the
 * badge above the thing. The prompt leads to Open, a hand touch and the badge to Use, and a script
 * to OpenFor, which online sends a notice that comes back to Open for the people it is meant for.
 * Open shows the window first and then raises Looked, which the script trigger hears. In each
 * frame a badge size that has come to rest is saved before the badge is placed.
 */
#include "app/activity/cards/QueltInfo.h"

#include "app/activity/cards/CardFilm.h"
#include "app/activity/cards/InfoBadge.h"
#include "app/activity/cards/InfoCard.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/hub/QueltSessions.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltGrowPrompt.h"
#include "app/people/pointing/QueltHandTouch.h"
#include "app/space/elements/ElementReach.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

void QueltInfo::Boot() {
  QueltCreatorNet::OnNotice(
      OpenNotice,
      [](RoomPlayer*, const std::string& id) {
        for (QueltInfo* card : Present()) {
          if (card->Id() != id) continue;
          if (!InfoCard::Shows(*card)) card->Open();  // the script may have begun because it is being read
          return;
        }
      },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"info_open"}); });
  // While a thing waits to be searched, its parts offer nothing.
  QueltGrowPrompt::closed->Add([](const Node& part) {
    const auto* card = part.Above<QueltInfo>();
    return card && card->WaitsForSearch();
  });
}

// ---- what it is about

std::string QueltInfo::Title() const {
  std::string title = block().title.Get();
  return title.empty() ? UI::QueltDefaultNames::Show(Name()) : title;
}

std::string QueltInfo::PlainName() const {
  static const Pattern number("\\s*\\([^)]*\\)\\s*$");  // of a copy: "Desk (2)"
  const std::string title = Text::Trim(Title());
  return title.empty() ? Text::Trim(number.Replace(Name(), "")) : title;
}

// ---- whether it can be opened

SceneClue QueltInfo::Clue() const {
  // Holds an empty def where the card gives no clue. The first picture stands for the card.
  return {.def = block().clue.value_or(ClueDef()),
          .kind = SceneClue::Info,
          .where = UI::QueltLoc::Get("kit.source.infoOn", {PlainName()}),
          .picture = block().pictures.empty() ? "" : block().pictures.front()};
}

bool QueltInfo::HasClue() const {
  const std::string clue = block().ClueId();
  return !clue.empty() && (*hasClue)(clue);
}

// All three must hold: the card closes after its clue, the player has that clue, and isWanted
// doesn't ask for the card.
bool QueltInfo::DoneWith() const { return block().afterClue == "closed" && HasClue() && !(*isWanted)(*this); }

bool QueltInfo::WaitsForSearch() const {
  const std::string clue = block().ClueId();
  // Having the clue, having been asked for it, or isWanted each end the wait. A clue without an id
  // could be neither had nor asked for, so its card doesn't wait.
  return block().beforeClue == "closed" && block().ClueIsSought() && !clue.empty() && !HasClue() &&
         !(*clueIsAsked)(clue) && !(*isWanted)(*this);
}

bool QueltInfo::MayOpen() const {
  return !EditMode::IsOn() && !(*answersOtherwise)(*this) && !DoneWith() && !WaitsForSearch();
}

// A prompt below the thing answers the press itself, so the card's own one holds back.
bool QueltInfo::OwnPress() const { return node().Below<QueltGrowPrompt>(); }

void QueltInfo::OnStart() {
  // Available moves this node above the thing's top, which is why the height of the prompt is 0.
  spot_ = node().AddChild("InfoPromptSpot");
  use_ = node().Add<QueltInteractable>([this](QueltInteractable& made) {
    made.promptKey = "info.prompt";
    made.icon = "info";
    made.anchor = spot_;
    made.height = 0;
    made.targetArea = {this, [this](Bounds& area) { area = ElementReach::Seen(node()); }};
    made.available = {this, &QueltInfo::Available};
    made.useWithOf = {this, [this](std::string& word) {
                        word = block().Pressed() ? std::string(QueltInteractable::UseClick) : element().Props().useWith;
                      }};
    made.Interacted.Listen(this, &QueltInfo::Open);
  });
  touch_ = node().Add<QueltHandTouch>([this](QueltHandTouch& touch) {
    touch.area = {this, [this](Bounds& area) { area = ElementReach::Seen(node()); }};
    touch.available = {
        this, [this](bool& may) { may = block().Pressed() && MayOpen() && ElementReach::MayPress(element()); }};
    touch.Gripped.Listen(Action<bool>(this, [this](bool) { Use(); }));
  });
}

void QueltInfo::Available(bool& may) {
  may = MayOpen();
  if (!may) return;
  // A click runs the script of the thing, if it has one.
  const auto* script = node().Get<WorldPointerListener>();
  const bool both = script && script->HasClick() && script->UsableHere() && !DeviceManager::IsHeadset();
  use_->SetHint(both ? "interact.hint.readOrUse" : "");
  spot_->SetPosition(ElementReach::Top(node()) + Up * 0.25f);
  constexpr float Anywhere = 1000;
  // With a press, MayPress decides about reach, so the prompt's own limit is set too far away to
  // matter.
  use_->distance = block().Pressed() ? Anywhere : ElementReach::Of(element());
  if (block().Pressed()) may = !OwnPress() && ElementReach::MayPress(element());
}

// ---- opening it

void QueltInfo::Open() {
  // A listener of Looked may destroy the card. The reference is then empty, and Id() must not be
  // called.
  Ref<QueltInfo> here(this);
  InfoCard::Show(*this);
  (*Looked)(*this);
  if (here) QueltSessions::Record({.sys = "objects", .type = "info.look", .ref = Id()});
}

void QueltInfo::Use() {
  // The badge calls this without a check of its own, so the rules are asked here.
  if (!MayOpen() || !ElementReach::MayPress(element())) return;
  auto* shown = node().Below<QueltGrowPrompt>();
  // The prompt below gets the press first; the card opens if there is none or if it doesn't open.
  if (!shown || !shown->Open()) Open();
}

void QueltInfo::OpenFor(const std::vector<RoomPlayer*>& people) {
  if (!QueltCreatorNet::Online()) return Open();
  const std::string id = Id();
  QueltCreatorNet::Notice(OpenNotice, id, people);
}

// ---- the badge

void QueltInfo::OnBlock() {
  InfoCard::Changed(*this);
  (*Changed)();
  if (block().clue) node().Need<CardFilm>();
}

void QueltInfo::PreviewHint(float size) {
  previewSize_ = size;
  previewUntil_ = Clock::RealTime() + PreviewSeconds;
}

void QueltInfo::WantHintSize(float size) {
  wantedSize_ = std::clamp(size, InfoBlock::HintSizeMin, InfoBlock::HintSizeMax);
  // Each call starts the wait again, so nothing is saved while the slider keeps moving.
  wantedAt_ = Clock::RealTime();
  PreviewHint(*wantedSize_);
}

void QueltInfo::SaveWantedSize() {
  if (!wantedSize_ || Clock::RealTime() < wantedAt_ + RestSeconds) return;
  // Taken out before it is saved, so one rest gives at most one write. A size that the block
  // already has isn't written again.
  const float size = *std::exchange(wantedSize_, std::nullopt);
  if (std::abs(size - block().HintScale()) < 1e-5f) return;
  QueltRecords::Change(*this, [&](InfoBlock& changed) { changed.hintSize = size; });
  PreviewHint(size);
}

void QueltInfo::OnFrame() {
  SaveWantedSize();
  KeepBadge();
}

void QueltInfo::KeepBadge() {
  const bool editing = EditMode::IsOn(), previews = editing && Clock::RealTime() < previewUntil_;
  const bool wanted =
      block().Badged() && (!editing || previews) && !DoneWith() && Presence::Of(node()) == Presence::Here;
  // In play the badge steps aside while the prompt is showing, as both stand above the thing. A
  // preview is shown regardless.
  const bool shown = wanted && (previews || !use_ || !use_->IsShowing());
  if (shown && !badge_) badge_ = InfoBadge::Make(*this);
  if (!badge_) return;
  badge_->node().SetActive(shown);
  if (shown)
    badge_->Place(ElementReach::Top(node()), previews ? previewSize_ : block().HintScale(),
                  block().Pressed() && !editing);
}

void QueltInfo::OnDestroy() {
  // The thing can live on without its card, so what OnStart added to it must be taken off. The
  // badge is a separate node in the scene and wouldn't go with either of them.
  if (touch_) Destroy(*touch_);
  if (use_) Destroy(*use_);
  if (spot_) Destroy(*spot_);
  if (badge_) Destroy(badge_->node());
  (*Changed)();
}

}  // namespace Quelt::Creator
