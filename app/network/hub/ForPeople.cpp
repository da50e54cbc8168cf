#include "app/network/hub/ForPeople.h"

#include "app/network/hub/HubRights.h"
#include "app/network/hub/HubRoom.h"
#include "app/network/hub/RoomEntries.h"
#include "base/Random.h"
#include "base/Text.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

// One notice. Said to everybody, it has an id of its own and a place in the order of those that the room keeps.
struct ForPeople::Said {
  std::string kind, about, text, id;
  int order = 0;
  bool each = false;
  FIELDS(kind, about, text, id, order, each)
  bool operator==(const Said&) const = default;
};

namespace {

constexpr const char* Kind = "people.told";
constexpr const char* HeardKey = "told";  // of a person: the ids of those that they have heard
const std::string Prefix = "told.";       // of the room, and of a person those that they hear again

constexpr size_t MostOfEach = 50;  // nobody is given hundreds of things at once
constexpr float WritesEvery = 1;   // seconds, of what may change all the time

std::string KeyOf(const std::string& kind, const std::string& about) { return kind + "/" + about; }

}  // namespace

struct ForPeople::Parts {
  using Entries = RoomEntries<Said>;
  static inline PerRun<Own<Entries>> kept;
  static inline PerRun<bool> looks, arrived, writes;
  static inline PerRun<RoomTable> unwritten;  // of what the player here is to hear again

  // Devices of learners can't be trusted: the feature says who may send such a notice.
  static void Keep(RoomPlayer* by, const Said& said) {
    if (!HubRoom::MayTell(said.kind, by)) return HubRights::Refuse(by, said.kind);
    Said last = said;
    last.order = 1;
    std::map<int, std::string> others;  // about the same, by their order
    for (const auto& [key, one] : (*kept)->all()) {
      last.order = std::max(last.order, one->order + 1);
      if (one->each && one->kind == said.kind && one->about == said.about) others[one->order] = key;
    }
    RoomTable changes;
    (*kept)->Put(changes, KeyOf(said.kind, said.about) + (said.each ? "/" + said.id : ""), last);
    if (said.each && others.size() >= MostOfEach) (*kept)->Remove(changes, others.begin()->second);
    Net::SetRoomInfo(changes);
  }

  // While the things that it may be about are on their way, what the room keeps waits there.
  static void HearNotice(RoomPlayer* by, const Said& said) {
    if (!said.id.empty() && (*Net::NotReady)()) return;
    if (HubRoom::MayTell(said.kind, by)) Hear(by, said);
  }

  static void Hear(RoomPlayer* by, const Said& said) {
    if (!said.id.empty() && !IsNew(said.id)) return;
    if (heardAgain_->contains(said.kind) && Net::Online())
      Net::SetInfo(Net::Me(), Prefix + KeyOf(said.kind, said.about), said.text);
    HubRoom::Tell(said.kind, by, said.text);
  }

  // Notes that the player here has heard it, and forgets those that the room no longer keeps.
  static bool IsNew(const std::string& id) {
    std::vector<std::string> heard = Text::Split(Net::Info(Net::Me(), HeardKey), ",");
    if (std::ranges::count(heard, id)) return false;
    constexpr size_t Many = 50, Latest = 20;  // the room may have yet to hear of these
    if (heard.size() > Many) {
      const auto latest = heard.end() - Latest;
      const auto isGone = [](const std::string& one) {
        return std::ranges::none_of((*kept)->all(), [&](const auto& entry) { return entry.second->id == one; });
      };
      heard.erase(std::remove_if(heard.begin(), latest, isGone), latest);
    }
    std::erase(heard, "");
    heard.push_back(id);
    Net::SetInfo(Net::Me(), HeardKey, Text::Join(heard, ","));
    return true;
  }

  static RoomPlayer* Decider() {
    JoinedRoom* room = HubRoom::Now().Here();
    return room ? room->Find(room->master) : nullptr;
  }

  static void HearMissed() {
    std::vector<std::shared_ptr<const Said>> all;
    for (const auto& [key, one] : (*kept)->all()) all.push_back(one);
    std::ranges::sort(all, {}, [](const auto& one) { return one->order; });
    for (const auto& one : all) Hear(Decider(), *one);
  }

  // It was allowed then. The scripts that say so may still be on their way, and learners may send nothing without them.
  static void HearOwnAgain() {
    for (const auto& [key, text] : Net::InfoStartingWith(Net::Me(), Prefix)) {
      const std::string kind = key.substr(Prefix.size(), key.find('/') - Prefix.size());
      if (heardAgain_->contains(kind)) HubRoom::Tell(kind, Decider(), text);
    }
  }

  // Once all that the room keeps is known here, every feature has begun in it, and its things stand here.
  static Task<> LookSoon() {
    if (std::exchange(looks.Get(), true)) co_return;
    do co_await NextFrame();
    while (Net::Here() && (*Net::NotReady)());
    looks = false;
    const bool again = std::exchange(arrived.Get(), false);
    if (!Net::Here()) co_return;
    if (again) HearOwnAgain();
    HearMissed();
  }

  static Task<> WriteSoon() {
    if (std::exchange(writes.Get(), true)) co_return;
    while (Net::Online() && !unwritten->empty()) {
      Net::SetInfo(Net::Me(), std::exchange(unwritten.Get(), {}));
      co_await RealSeconds(WritesEvery);
    }
    writes = false;
  }

  static void HearRoom(bool in) {
    if (!in) unwritten = RoomTable();
    if (!in) return;
    arrived = arrived.Get() || !*Net::Rejoined;
    LookSoon().Forget();
  }
};

void ForPeople::Send(const std::string& kind, const std::string& about, std::string text, const People& people,
                     Counts counts) {
  if (!Net::Online()) {
    if (!people.some || !people.some->empty()) Net::Notice(kind, text);
  } else if (!people.some) {
    const Said said{kind, about, std::move(text), Secure::HexId().substr(0, 8), 0, counts == Each};
    Parts::Hear(Net::Me(), said);  // the next step of a script may build on it
    Net::Notice(Kind, said);
    Net::Request(Kind, said);
  } else if (heardAgain_->contains(kind)) {
    Net::Notice(Kind, Said{kind, about, std::move(text)}, *people.some);
  } else {
    Net::Notice(kind, text, *people.some);
  }
}

void ForPeople::Keep(const std::string& kind, const std::string& about, const std::string& text) {
  const std::string key = Prefix + KeyOf(kind, about);
  if (!Net::Online() || (text == Net::Info(Net::Me(), key) && !Parts::unwritten->Find(std::string_view(key)))) return;
  (*Parts::unwritten)[RoomKey(key)] = text.empty() ? RoomValue() : RoomValue(text);
  Parts::WriteSoon().Forget();
}

void ForPeople::Forget(const std::string& kind) {
  RoomTable gone;
  for (const auto& [key, text] : Net::InfoStartingWith(Net::Me(), Prefix + kind + "/"))
    gone[RoomKey(key)] = RoomValue();
  if (!gone.empty()) Net::SetInfo(Net::Me(), gone);
}

void ForPeople::Boot() {
  Parts::kept = Make<Parts::Entries>(Prefix);
  (*Parts::kept)->Changed.Listen([](auto&&...) { Parts::LookSoon().Forget(); });
  Net::OnRequest(Kind, &Parts::Keep, &Net::Anybody);
  Net::OnNotice(Kind, &Parts::HearNotice, &Net::Anybody);
  Net::KeepUntilHeard(Kind);
  Net::InRoomChanged->Listen(Action<bool>(&Parts::HearRoom));
}

}  // namespace Quelt::Creator
