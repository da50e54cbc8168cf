/*
 * Decides what a thing's screen shows on this device and keeps a ScreenSurface in the right place
 * for it. Content comes from three layers: what was shown here alone, what the room shares, and
 * the block's own. Refresh makes or removes the surface, and OnLateFrame does the repeated work:
 * saving drafts, following moves and looking for changes in size. Changes made through ChangeSoon
 * wait in pending_ until Save writes them as a record.
 */
#include "app/activity/screens/QueltObjectScreen.h"

#include "app/activity/screens/ScreenLinks.h"
#include "app/activity/screens/ScreenSurface.h"
#include "app/activity/screens/ScreenValues.h"
#include "app/files/pictures/CreatorPictures.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/network/hub/ForPeople.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltGrowPrompt.h"
#include "app/space/elements/ElementReach.h"
#include "app/space/pictures/ViewImageOnClick.h"
#include "base/Random.h"
#include "base/Text.h"
#include "engine/input/Mouse.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

constexpr double LookSeconds = 0.5, SaveSeconds = 0.35;

}  // namespace

const ScreenBlock& QueltObjectScreen::Look() const {
  // A draft goes before the stored block, so its maker sees changes before they are saved.
  if (*pending_) return *(*pending_)->draft;
  return IsMedia() ? media_ : block();
}

// ---- what it shows

bool QueltObjectScreen::HasContent() const { return !IsMedia() || shared_ || mine_->contains(Id()); }

const ScreenContent& QueltObjectScreen::Content() const {
  // The order matters: content for this device alone hides the room's, and the room's hides the
  // block's own.
  const auto mine = mine_->find(Id());
  if (mine != mine_->end()) return mine->second;
  return shared_ ? *shared_ : Look().content;
}

void QueltObjectScreen::ReadShared() {
  const std::string_view text = Id().empty() ? "" : Net::RoomInfo(ContentKey + Id());
  // Parsing is done just when the text has changed. Text that can't be read leaves shared_ empty,
  // so the screen falls back to its own content and doesn't try again until other text comes.
  if (text == sharedText_) return;
  sharedText_ = text;
  shared_.reset();
  if (text.empty()) return;
  if (Reading<ScreenContent> read = Record::Read<ScreenContent>(text)) shared_ = std::move(*read);
}

void QueltObjectScreen::Show(const std::optional<ScreenContent>& content, const std::optional<People>& people) {
  const std::string id = Id();
  // For some people nothing is kept in the room. Offline the list is ignored and the content is
  // set as for everybody.
  if (people && Net::Online()) return ForPeople::Tell(SayShow, id, Personal{id, content}, *people);
  Net::SetRoomInfo(ContentKey + id, content ? RoomValue(Record::Write(*content)) : RoomValue());
  ForPeople::Tell(SayShow, id, Personal{id, {}}, std::nullopt);  // nobody sees anything else there any more
}

void QueltObjectScreen::ShowText(std::string_view text, const std::optional<People>& people) {
  Show(ScreenContent::OfText(ScreenValues::Plain(text)), people);
}

void QueltObjectScreen::ShowPicture(const std::string& link, const std::optional<People>& people) {
  Show(ScreenContent::OfPicture(link), people);
}

// Content that comes before its screen is here waits for it.
void QueltObjectScreen::ShowHere(const std::string& id, const std::optional<ScreenContent>& content) {
  if (content)
    mine_->insert_or_assign(id, *content);
  else
    mine_->erase(id);
  QueltObjectScreen* screen = Find(id);
  if (!screen) return;
  // Has to follow the change to mine_, because Refresh reads it through HasContent and Content.
  screen->Refresh(true);
  (*Shown)(*screen);
}

// Brings the surface in line with the present state and may be called at any time. A surface
// exists just while the thing is active, is here and has content; otherwise it is removed and the
// reference emptied.
void QueltObjectScreen::Refresh(bool anew) {
  ReadShared();
  Wake();
  if (!ActiveAndEnabled() || !HasContent() || Presence::Of(node()) != Presence::Here) {
    if (*surface_) {
      (*surface_)->node().SetActive(false);
      Destroy((*surface_)->node());
    }
    surface_ = Ref<ScreenSurface>();
    return;
  }
  if (!*surface_) {
    surface_ = Ref<ScreenSurface>(ScreenSurface::Make(node().Below<SpriteRenderer>() != nullptr));
    // The random part spreads the looks of screens that are made together. If Unit gives 0.4, the
    // first look comes after 0.5 * 1.4 = 0.7 seconds, and later ones follow at least 0.5 apart.
    nextLook_ = Clock::RealTime() + LookSeconds * (1 + Random::Shared().Unit());
  }
  // Measured before Place, which puts the surface on this box.
  box_ = ScreenFace::LocalBounds(node());
  Place();
  (*surface_)->Show(Look(), Content(), anew);
}

void QueltObjectScreen::Place() {
  moved_ = false;
  (*surface_)->PlaceOn(ScreenFace::Of(node(), box_, Look()));
}

// ---- as it is there

void QueltObjectScreen::OnCreate() {
  if (IsMedia()) {
    media_.face = ScreenFace::VisibleSide(node());
    return;
  }
  // A screen with a block takes the place of the media screen on the same node. Those on nodes
  // further down belong to other things and stay.
  for (QueltObjectScreen* other : node().AllBelow<QueltObjectScreen>()) {
    if (other != this && other->IsMedia() && &other->node() == &node()) DestroyNow(*other);
  }
}

void QueltObjectScreen::OnBlock() {
  if (*pending_) (*pending_)->draft.Follow(block());
  Refresh();
  (*Changed)();
}

void QueltObjectScreen::OnShown() {
  Refresh();
  (*Changed)();
}

void QueltObjectScreen::OnHidden() {
  Refresh();
  (*Changed)();
}

void QueltObjectScreen::OnDestroy() {
  if (*surface_) Destroy((*surface_)->node());
}

void QueltObjectScreen::OnMoved() {
  // The work is left to OnLateFrame, so many moves in one frame place the surface once.
  moved_ = true;
  Wake();
}

void QueltObjectScreen::OnLateFrame() {
  // Saving comes first, before any of the returns below can skip it.
  if (*pending_) Save();
  // With neither content nor a draft there is nothing to follow. Refresh and OnMoved wake it
  // again.
  if (!HasContent() && !*pending_) return Rest();
  const bool here = Presence::Of(node()) == Presence::Here;
  // Presence can change without a call to this class, so it is compared with the surface in each
  // late frame.
  if (HasContent() && here != static_cast<bool>(*surface_)) return Refresh();
  if (moved_ && *surface_) Place();
  // What follows is dearer and runs about twice a second. KeepPrompt needs the surface that is
  // checked here.
  if (!*surface_ || Clock::RealTime() < nextLook_) return;
  nextLook_ = Clock::RealTime() + LookSeconds;
  Measure();
  KeepPrompt();
}

// Its picture or model may have come only now, or be another one.
void QueltObjectScreen::Measure() {
  constexpr float Same = 0.001f;
  const Bounds now = ScreenFace::LocalBounds(node());
  // The box is in the thing's own frame, so moving the thing doesn't count as a change here.
  // Differences under 0.001 are ignored, so tiny ones don't place it anew.
  if (Distance(now.min, box_.min) < Same && Distance(now.max, box_.max) < Same) return;
  box_ = now;
  Place();
}

// ---- its picture, large

void QueltObjectScreen::KeepPrompt() {
  const ScreenSurface& surface = **surface_;
  const bool wanted = !IsMedia() && Look().grow && !EditMode::IsOn() && surface.picture();
  // A prompt that exists but is no longer wanted goes on to Keep, which gets it with on as false.
  if (!wanted && !surface.node().Get<QueltGrowPrompt>()) return;
  QueltGrowPrompt::Keep(surface, {.on = wanted,
                                  .reach = std::max(Look().readFrom, ElementReach::Usual),
                                  .area = {this,
                                           [this](Bounds& area) {
                                             area = {};
                                             for (Vector3 corner : (*surface_)->box().Corners()) area.Add(corner);
                                           }},
                                  .canGrow = {this, [](bool& may) { may = may && ViewImageOnClick::CanPressNow(); }},
                                  .grow = {this, &QueltObjectScreen::Grow}});
}

std::string QueltObjectScreen::OwnPicture() const {
  // The link on the surface goes before the one in the content. An empty result means there is no
  // picture to open.
  if (*surface_ && !(*surface_)->link().empty()) return (*surface_)->link();
  const ScreenContent& content = Content();
  return content.kind == ScreenContent::Pictures && !content.pictures.empty() ? content.pictures[content.First()] : "";
}

void QueltObjectScreen::Grow() {
  const std::string link = OwnPicture();
  if (link.empty()) {
    // Without a link, a picture that is a thing itself opens through its own click handler. Films
    // are not opened large at all.
    if (auto* picture = IsMedia() ? node().Below<ViewImageOnClick>() : nullptr) picture->GrowFromPrompt();
  } else if (!ScreenContent::IsFilm(link)) {
    Open(link, UI::QueltDefaultNames::Show(Text::Trim(element().myName)), this).Forget();
  }
}

// Takes its strings by value and the screen as a Ref, since the caller has moved on and the screen
// may be gone when the picture arrives. In that case nothing opens.
Task<> QueltObjectScreen::Open(std::string link, std::string caption, Ref<QueltObjectScreen> screen) {
  if (!ScreenLinks::MayFetch(link)) co_return;
  const Own<Sprite> picture = co_await CreatorPictures::Get(std::move(link));
  // The second argument is whether the picture is taller than wide: true for 600 by 800, false for
  // a square.
  if (picture && screen) ViewImageOnClickManager::Show(picture, picture->size().y > picture->size().x, caption);
}

void QueltObjectScreen::GrowFor(const std::optional<People>& people) {
  if (!Net::Online()) return Grow();
  const std::string id = Id();
  for (RoomPlayer* player : people ? *people : Net::Everyone()) {
    // An empty entry in the list stands for this device, like one's own player.
    if (!player || player == Net::Me())
      Grow();
    else
      Net::Notice(SayGrow, id, player);
  }
}

// ---- while it is being placed

ScreenBlock& QueltObjectScreen::ChangeSoon() {
  // A draft that is already waiting is kept, so earlier changes aren't lost. The returned
  // reference points into pending_ and ends when Save empties it, so callers should ask anew for
  // each change.
  if (!*pending_) pending_ = Pending{Draft<ScreenBlock>(block())};
  (*pending_)->due = Clock::RealTime() + SaveSeconds;
  // Makes OnLateFrame place the surface by the draft, though the thing itself hasn't moved.
  moved_ = true;
  Wake();
  return *(*pending_)->draft;
}

void QueltObjectScreen::Save() {
  const Mouse* mouse = Mouse::Current();
  // Each change puts the time off: changes at 10.0 and 10.2 seconds are due at 10.55. A held mouse
  // button delays it further, so one drag makes one record.
  if (Clock::RealTime() < (*pending_)->due || (mouse && mouse->Held())) return;
  // The draft is taken out before it is written, so that OnBlock, if the write leads to it, finds
  // no draft waiting.
  Pending pending = std::move(**pending_);
  pending_ = std::optional<Pending>();
  QueltRecords::Write(element(), Kind, pending.draft);
}

}  // namespace Quelt::Creator
