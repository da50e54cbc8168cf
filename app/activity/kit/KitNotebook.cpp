#include "app/activity/kit/KitNotebook.h"

#include "app/activity/kit/QueltKit.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/backend/client/Outbox.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/client/QueltRealtime.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/network/hub/HubRoom.h"
#include "app/network/hub/PlayValues.h"
#include "app/network/hub/QueltSessions.h"
#include "base/Log.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "base/data/Base64.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

constexpr const char* TeamNotice = "kit.team";
constexpr const char* OnTheWayKey = "clw";  // of the player: changes of clues that the backend may not have yet
constexpr double LongestPause = 60;         // seconds

PerPerson<Notebook> book;

}  // namespace

const Notebook& KitNotebook::Now() { return *book; }
Notebook& KitNotebook::Edit() { return *book; }
bool KitNotebook::IsRead() {
  return instance_ && !instance_->look_ && (!instance_->place_ || (instance_->loaded_ && !instance_->loading_));
}

void KitNotebook::Boot() { Scenes::Kept().Add("QueltKitNotebook").Add<KitNotebook>(); }

void KitNotebook::OnCreate() {
  instance_ = this;
  QueltSessions::Changed->Listen(this, &KitNotebook::LookAgain);
  QueltPlayers::SetupChanged->Listen(this, &KitNotebook::LookAgain);
  QueltPlayers::TeamChanged->Listen(
      Action<RoomPlayer*, const std::string&>(this, [this](RoomPlayer*, const std::string&) { LookAgain(); }));
  // While the line was down, others may have written.
  Net::InRoomChanged->Listen(Action<bool>(this, [this](bool) {
    loaded_ = false;
    LookAgain();
  }));
  Realtime::QueltRealtime::Connected->Listen(Action<>(this, [this] { loaded_ = false; }));
  Realtime::QueltRealtime::On<News>("notebook.changed", this, &KitNotebook::HearDevice);
  PlayValues::PersonForgets->Listen(this, &KitNotebook::LoseClues);
  Outbox::Refused->Listen(this, &KitNotebook::HearRefused);
  Net::KeepUntilHeard(TeamNotice);
  Net::OnNotice(TeamNotice, this, &KitNotebook::HearTeam, [](const RoomPlayer* by) {
    return by && QueltKit::TeamBook() && QueltPlayers::TeamOf(by) == QueltPlayers::TeamOf();
  });
}

// ---- where it is kept

std::string KitNotebook::Place::Name() const {
  return (kept ? std::to_string(QueltSessions::SceneOf(room)) : session) + "/" + owner;
}
std::string KitNotebook::Place::Route() const {
  return (kept ? "Sessions/keptNotebook/" : "Sessions/notebook/") + Name();
}

KitNotebook::Place KitNotebook::PlaceNow() {
  const JoinedRoom* room = Net::Online() ? HubRoom::Now().Here() : nullptr;
  const std::string owner = QueltKit::Owner();
  if (!room || owner.empty() || QueltSessions::SceneOf(room->name) <= 0) return {};
  const KitSettings* kit = KitSettings::Now();
  const bool kept = kit && kit->keep && !QueltKit::TeamBook();
  return {room->name, kept ? "" : QueltSessions::Current(), owner, kept};
}

// The session may just be opening: the Outbox finds its id later.
std::string KitNotebook::RouteToWrite(const Place& place) {
  return place.kept ? place.Route() : "Sessions/notebook/" + QueltSessions::InRoute() + "/" + place.owner;
}

void KitNotebook::LookAgain() { look_ = true; }

void KitNotebook::OnFrame() {
  if (std::exchange(look_, false)) {
    const Place place = PlaceNow();
    if (place != place_.value_or(Place())) Follow(place);
  }
  if (!place_ || loaded_ || loading_ || !place_->IsKnown() || Clock::RealTime() < loadAt_) return;
  Load(*place_).Forget();
}

// All of it goes on in the same person's or team's next notebook. Into that of others one takes along only the clues
// that one has found oneself. When a session is over the next one begins with an empty notebook, unless it is kept.
void KitNotebook::Follow(const Place& place) {
  const std::optional<Place> before = std::exchange(place_, place.room.empty() ? std::nullopt : std::optional(place));
  loaded_ = false;
  failures_ = 0;
  loadAt_ = 0;
  if (!place_) {
    if (before) *book = {};
    (*QueltKit::Changed)();
    return;
  }
  // It only got its id now.
  if (before && before->room == place.room && before->owner == place.owner && before->kept == place.kept &&
      before->session.empty())
    return;
  if (before) {
    Notebook own;
    const std::string me = Net::AccountOf(nullptr);
    const bool isOver = !before->session.empty() && before->session != place.session && !place.kept;
    const bool goesOn = before->room == place.room && !isOver;
    if (goesOn && before->owner == place.owner) {
      own = std::move(*book);
    } else if (goesOn) {
      for (NoteClue& clue : book->clues) {
        if (clue.by != me) continue;
        clue.links.clear();
        clue.important = false;
        own.clues.push_back(std::move(clue));
      }
    }
    *book = std::move(own);
  }
  if (!book->IsEmpty()) Send(*book);
  if (before || !book->IsEmpty()) Publish();  // who comes back has what they had: the notebook is still to be read
  (*QueltKit::Changed)();
}

// Somebody begins the session again, alone: they can find everything anew. Teammates still need what they share, but a
// maker who tries the scene has none.
void KitNotebook::LoseClues() {
  const bool tries = Net::EveryoneNow().size() < 2 && QueltPlayers::MayEdit();
  if (!place_ || place_->kept || (QueltKit::TeamBook() && !tries)) return;
  Notebook change;
  for (const NoteClue& clue : std::vector(book->clues)) change.Merge(book->RemoveClue(clue.id, QueltKit::Now()));
  if (!change.IsEmpty()) Share(change);
}

// ---- the backend

void KitNotebook::Send(const Notebook& change) {
  const std::string route = RouteToWrite(*place_);
  Outbox::Add(route, "changes", Record::ToTree(change));
  if (!change.clues.empty() || !change.changes.empty()) SendSafely(change, route).Forget();
}

// This program may end before the backend has it. So the room keeps it for as long, and whoever comes back goes on with
// what they had, also at another device.
Task<> KitNotebook::SendSafely(Notebook change, std::string route) {
  if (!Net::Online()) co_return;
  Notebook all{.clues = std::move(change.clues), .changes = std::move(change.changes)};
  all.Merge(OnTheWay());
  Net::SetInfo(Net::Me(), OnTheWayKey, Record::Write(all));
  ++sending_;
  while (!co_await Outbox::Flush(route)) co_await RealSeconds(Outbox::LongestPause);
  if (--sending_ == 0 && Net::Online()) Net::SetInfo(Net::Me(), OnTheWayKey, RoomValue());
}

Notebook KitNotebook::OnTheWay() { return Record::Read<Notebook>(Net::Info(Net::Me(), OnTheWayKey)).OrDefault(); }

void KitNotebook::TakeUp() {
  const Notebook left = sending_ ? Notebook() : OnTheWay();
  if (left.IsEmpty()) return;
  book->Merge(left);
  Send(left);
}

Task<> KitNotebook::Load(Place place) {
  loading_ = loaded_ = true;                                   // what comes meanwhile asks for another look
  const bool hasMine = co_await Outbox::Flush(place.Route());  // what one noted before leaving may still be on its way
  const QueltCreatorApi::Reply reply = co_await QueltCreatorApi::Get(place.Route());
  loading_ = false;
  if (place_ != place) co_return;
  const Reading<Notebook> read = Record::Read<Notebook>(PartOf(reply.data, "notebook"));
  if (reply.ok && read) {
    book->Merge(*read);
    TakeUp();
    Publish();
    (*QueltKit::Changed)();
    if (hasMine) co_return;
  }
  // Or the backend hears a moment later than we do who is in which team.
  loaded_ = false;
  loadAt_ = Clock::RealTime() + std::min<double>(1 << std::min(failures_++, 6), LongestPause);
  if (failures_ == 4) Log::Warning("[Kit] notebook not read: " + std::to_string(reply.status) + " " + reply.reason);
}

Task<std::optional<Notebook>> KitNotebook::Read(std::string owner) {
  Place place = PlaceNow();
  if (place.room.empty()) co_return std::nullopt;
  const KitSettings* kit = KitSettings::Now();
  place.kept = kit && kit->keep && !owner.starts_with("team-");
  place.session = QueltSessions::Current();
  place.owner = std::move(owner);
  if (!place.IsKnown()) co_return std::nullopt;
  const QueltCreatorApi::Reply reply = co_await QueltCreatorApi::Insist(place.Route());
  const Reading<Notebook> read = Record::Read<Notebook>(PartOf(reply.data, "notebook"));
  co_return reply.ok&& read ? std::optional(*read) : std::nullopt;
}

// ---- those who share it

void KitNotebook::Publish() {
  std::vector<std::string> ids;
  for (const NoteClue& clue : book->clues) ids.push_back(clue.id);
  const std::string now = Text::Join(ids, ",");
  if (Net::Info(Net::Me(), QueltKit::CluesKey) != now) Net::SetInfo(Net::Me(), QueltKit::CluesKey, now);
}

void KitNotebook::Share(const Notebook& change) {
  if (instance_) {
    // The role or the session may have changed in this very frame.
    if (const Place place = PlaceNow(); place != instance_->place_.value_or(Place())) instance_->Follow(place);
    if (instance_->place_) {
      instance_->TakeUp();
      instance_->Send(change);
    }
  }
  Publish();
  if (QueltKit::TeamBook() && Net::Online()) {
    std::vector<RoomPlayer*> mates = QueltPlayers::InTeam(QueltPlayers::TeamOf());
    std::erase(mates, Net::Me());
    Net::Notice(TeamNotice, Shared{QueltKit::Owner(), change}, mates);
  }
  (*QueltKit::Changed)();
}

void KitNotebook::SharePhoto(const Place& place, const NotePhoto& photo, std::string jpeg) {
  const Notebook change{.photos = {photo}};
  const bool open = place.IsSameBook(PlaceNow());
  if (open) {
    Edit().Merge(change);
    Share(change);
  }
  if (place.room.empty()) return;
  const std::string route = RouteToWrite(open ? PlaceNow() : place);
  if (!open) Outbox::Add(route, "changes", Record::ToTree(change));
  SendPicture(route, photo.id, std::move(jpeg)).Forget();
}

Task<> KitNotebook::SendPicture(std::string route, std::string photo, std::string jpeg) {
  const auto text = co_await Workers::Run([jpeg = std::move(jpeg)] {
    return Base64::Encode({reinterpret_cast<const uint8_t*>(jpeg.data()), jpeg.size()});
  });
  Outbox::Post(route, {{"photo", photo}, {"jpeg", text}});
}

// It is full, or its session is long over.
void KitNotebook::HearRefused(const std::string& route) {
  constexpr double Pause = 60;  // seconds; it may be many things at once
  const bool isNote = route.starts_with("Sessions/notebook/") || route.starts_with("Sessions/keptNotebook/");
  if (!isNote || Clock::RealTime() < refusalTold_ + Pause) return;
  refusalTold_ = Clock::RealTime();
  UI::QueltToasts::ShowKey("kit.toast.refused", UI::ToastKind::Warning, 10);
}

void KitNotebook::HearTeam(RoomPlayer*, const Shared& shared) {
  if (shared.owner == QueltKit::Owner()) Take(shared.add);
}

void KitNotebook::HearDevice(const News& news) {
  if (!place_ || !place_->IsKnown() || news.place != place_->Name()) return;
  if (news.change.IsEmpty()) loaded_ = false;  // it was too large to be told
  Take(news.change);
}

// Somebody else's change, or one from another device of the player here.
void KitNotebook::Take(const Notebook& change) {
  std::vector<std::string> had;
  for (const NoteClue& clue : book->clues) had.push_back(clue.id);
  book->Merge(change);
  Publish();
  (*QueltKit::Changed)();
  const std::vector<NoteClue> clues = book->clues;  // listeners may change it
  for (const NoteClue& clue : clues) {
    if (std::ranges::find(had, clue.id) != had.end()) continue;
    if (clue.by != Net::AccountOf(nullptr))
      UI::PlayNotice::ShowIcon(UI::QueltLoc::Get("kit.toast.teamClue", {clue.byName, clue.title}), "lightbulb",
                               UI::ToastKind::Info, QueltKit::ToastSeconds);
    (*QueltKit::ClueAdded)(clue.id);
  }
}

}  // namespace Quelt::Creator
