/*
 * Keeps what the player at this device holds, finds, writes and photographs, and tells other
 * devices of it. A script's clue goes through Give as a notice to the people meant; their devices
 * run Receive, which ends in Found or RemoveHere. Tools travel likewise and end in SetToolHere. A
 * change is made in the shared KitNotebook book and then handed to its Share, so the same change
 * reaches whoever else has that book. Events such as ClueAdded are raised after the book has
 * changed, as listeners look there.
 */
#include "app/activity/kit/QueltKit.h"

#include <set>

#include "app/activity/cards/QueltInfo.h"
#include "app/activity/clues/KitTools.h"
#include "app/activity/flow/PersonValues.h"
#include "app/activity/kit/KitFinder.h"
#include "app/activity/kit/KitNotebook.h"
#include "app/activity/kit/KitPhotos.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/players/RoleGifts.h"
#include "app/interface/notices/QueltNotices.h"
#include "app/network/hub/PlayValues.h"
#include "app/network/hub/QueltSessions.h"
#include "base/Log.h"
#include "base/Random.h"
#include "base/Text.h"
#include "base/words/Dates.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::PlayNotice;
using UI::QueltLoc;
using UI::ToastKind;

namespace {

constexpr const char* ScannedOnce = "scanned";  // of a person's values
// NoTools stands for "holds none". An empty value means something else: nothing was ever set, and
// Tools then goes by the settings and the role.
constexpr const char *ClueNotice = "kit.clue", *ToolNotice = "kit.tool", *OpenNotice = "kit.open", *NoTools = "-";

// Filled in Boot when a person forgets their values. The photos stay in the book, but IsMine
// leaves these ids out, so the counts begin again at zero.
PerPerson<std::set<std::string>> earlierPhotos;  // from before somebody began the session again

void Record(const char* type, const std::string& ref, Json data) {
  QueltSessions::Record({.sys = "kit", .type = type, .ref = ref, .data = std::move(data)});
}

// Waits for the end of `other`, also if it fails.
Task<> Over(Task<> other) {
  // The first task of a chain has none before it.
  if (!other) co_return;
  try {
    co_await other;
  } catch (...) {
    // The failure ends here, so that one lost clue does not stop those waiting behind it.
    LogEscaped("[Kit] a clue got lost", std::current_exception());
  }
}

// People who may leave before they are told.
class Meant {
 public:
  // Keeps a null player apart from one who leaves later: `here` is settled now, while the Ref may
  // turn null by the time of Tell. Without the flag, a notice for somebody who left would go to
  // the player at this device.
  explicit Meant(const ForPeople::People& people) : everybody_(!people.some) {
    if (everybody_) return;
    for (RoomPlayer* player : *people.some) players_.push_back({player, !player});
  }
  template <class T>
  void Tell(const char* kind, const std::string& about, const T& message) const {
    if (everybody_) return ForPeople::Tell(kind, about, message, std::nullopt);
    for (const auto& [player, here] : players_) {
      if (player || here) Net::Notice(kind, message, player.Get());
    }
  }

 private:
  struct One {
    Ref<RoomPlayer> player;
    bool here;  // whoever sits at this device, outside a room
  };
  const bool everybody_;
  std::vector<One> players_;
};

// The last task of each chain: Give and TakeBack follow one another in `sent`, Receive in `heard`.
// A new task takes the old one out and waits for it.
PerRun<Task<>> sent, heard;

Notebook Only(const NoteClue& clue) { return {.clues = {clue}}; }

// The pointer leads into the book's own list, so it holds only until that list changes.
const NoteText* NoteAt(const std::string& id) {
  const auto& notes = KitNotebook::Now().notes;
  const auto found = std::ranges::find(notes, id, &NoteText::id);
  return found == notes.end() ? nullptr : &*found;
}

bool IsMine(const NotePhoto& photo) {
  return photo.by == Net::AccountOf(nullptr) && !earlierPhotos->contains(photo.id);
}

// Merges and shares a change of one's own.
void Apply(const Notebook& change) {
  KitNotebook::Edit().Merge(change);
  KitNotebook::Share(change);
}

}  // namespace

// ---- tools

std::vector<std::string> QueltKit::Tools(const RoomPlayer* player) {
  // The value a player holds goes before everything but the kit itself. "-" means none; a list
  // such as "x,x,y", with only x in the kit, gives x once. With no value, a kit that is there from
  // the start gives what the role allows, and any other kit gives nothing.
  std::vector<std::string> tools;
  const KitSettings* kit = KitSettings::Now();
  if (!kit || kit->tools.empty()) return tools;
  const std::string_view held = Net::Info(player ? player : Net::Me(), ToolsKey);
  if (held == NoTools) return tools;
  if (!held.empty()) {
    for (std::string& tool : Text::Split(held, ",")) {
      if (kit->Has(tool) && !std::ranges::count(tools, tool)) tools.push_back(std::move(tool));
    }
    return tools;
  }
  if (kit->available != KitSettings::FromStart) return tools;
  const RoleDef* role = QueltPlayers::RoleDefOf(player);
  for (const std::string_view tool : KitSettings::Tools) {
    // A role that names no tools may use whatever the kit has.
    const bool may = !role || role->can.tools.empty() || std::ranges::count(role->can.tools, tool);
    if (kit->Has(tool) && may) tools.emplace_back(tool);
  }
  return tools;
}

bool QueltKit::HasTool(std::string_view tool, const RoomPlayer* player) {
  return std::ranges::count(Tools(player), tool) > 0;
}

void QueltKit::SetToolHere(const std::string& tool, bool on) {
  const KitSettings* kit = KitSettings::Now();
  if (!kit || !kit->Has(tool)) return;
  // Starting from Tools() writes down what the role gave so far. If the role gives x and y and x
  // is taken away, "y" is stored, and from then on that list counts instead of the role.
  std::vector<std::string> tools = Tools();
  if (!on) std::erase(tools, tool);
  if (on && !std::ranges::count(tools, tool)) tools.push_back(tool);
  Net::SetInfo(Net::Me(), ToolsKey, tools.empty() ? NoTools : Text::Join(tools, ","));
  if (on)
    QueltNotices::Minor(QueltLoc::Get("kit.toast.given", {QueltLoc::Get("kit.tool." + tool)}), IconOf(tool),
                        ToastKind::Success);
}

void QueltKit::Enable(const std::string& tool, const ForPeople::People& people, bool on) {
  ForPeople::Tell(ToolNotice, tool, ToolNews{tool, on}, people);
}

void QueltKit::Open(const std::string& tool, const Players& players) { Net::Notice(OpenNotice, tool, players); }

// ---- clues

const Notebook& QueltKit::Book() { return KitNotebook::Now(); }

// For the player here the book is asked, which may also hold clues of teammates. For others there
// is only the list of ids they publish under CluesKey.
bool QueltKit::Has(const RoomPlayer* player, std::string_view clue) {
  if (clue.empty()) return false;
  if (!player || player == Net::Me()) return Book().Clue(clue);
  return std::ranges::count(Text::Split(Net::Info(player, CluesKey), ","), clue) > 0;
}

// For other players, only the clues they have are known.
int QueltKit::Count(std::string_view category, const RoomPlayer* player) {
  if (!player || player == Net::Me()) {
    return static_cast<int>(std::ranges::count_if(
        Book().clues, [&](const NoteClue& clue) { return category.empty() || clue.category == category; }));
  }
  const std::string_view clues = Net::Info(player, CluesKey);
  if (clues.empty()) return 0;
  const std::vector<std::string> ids = Text::Split(clues, ",");
  if (category.empty()) return static_cast<int>(ids.size());
  // A clue that cannot be found on this device has no known category and is left out here, though
  // it counts when no category is asked for.
  return static_cast<int>(std::ranges::count_if(ids, [&](const std::string& id) {
    const std::optional<SceneClue> clue = QueltClues::Find(id);
    return clue && clue->def.category == category;
  }));
}

void QueltKit::AddClue(const std::string& clue, const ForPeople::People& people) {
  *sent = Give(std::exchange(*sent, {}), clue, people);
}
void QueltKit::RemoveClue(const std::string& clue, const ForPeople::People& people) {
  *sent = TakeBack(std::exchange(*sent, {}), clue, people);
}
void QueltKit::HearClue(RoomPlayer*, const ClueNews& news) { *heard = Receive(std::exchange(*heard, {}), news); }

// The clue goes along: not every device can read the document in which it stands.
Task<> QueltKit::Give(Task<> before, std::string id, ForPeople::People people) {
  // Must come before the first wait: the people are given as bare pointers, and a player may be
  // gone when the wait is over.
  const Meant meant(people);
  co_await Over(std::move(before));
  const std::optional<SceneClue> clue = co_await QueltClues::Search(id);
  // If the search found nothing, the notice still goes out with the id alone, and Receive searches
  // on the other device.
  ClueNews news{.id = id};
  if (clue) {
    news.def = clue->def;
    news.where = clue->where;
    if (!clue->picture.empty()) news.pic = clue->picture;
  }
  meant.Tell(ClueNotice, id, news);
}

// Waits in the same chain as Give, so the removal cannot overtake a clue whose document is still
// being read.
Task<> QueltKit::TakeBack(Task<> before, std::string clue, ForPeople::People people) {
  const Meant meant(people);
  co_await Over(std::move(before));
  meant.Tell(ClueNotice, clue, ClueNews{.id = clue, .gone = true});
}

// Works through the news in the order in which it came, even where one of them needs a search. A
// definition that came along is used as it is; the search is only for news without one.
Task<> QueltKit::Receive(Task<> before, ClueNews news) {
  co_await Over(std::move(before));
  if (news.gone) co_return RemoveHere(news.id);
  if (!news.def) {
    if (const auto known = co_await QueltClues::Search(news.id)) news.def = known->def;
  }
  if (!news.def) {
    Log::Warning("[Kit] no clue called " + news.id + " in this scene.");
    co_return;
  }
  Found({.def = *news.def,
         .kind = SceneClue::Script,
         .where = news.where ? *news.where : QueltLoc::Get("kit.source.script"),
         .picture = news.pic.value_or("")});
}

void QueltKit::Found(const SceneClue& clue, const std::string& source) {
  const ClueDef& def = clue.def;
  // A clue meant for a search counts only while it is asked for; otherwise nothing at all happens.
  if (def.id.empty() || (def.when == ClueDef::DuringSearch && !(*QueltInfo::clueIsAsked)(def.id))) return;
  QueltClues::Met(clue);
  // One that is already in the book brings no second notice, record or event, though QueltClues
  // has been told of the meeting.
  if (Book().Clue(def.id)) return;
  // The note carries its own title, text and picture, so it can be read without the definition.
  // The picture is none, that of the thing in which the clue was found, or the one the definition
  // names.
  const NoteClue found{.id = def.id,
                       .at = Book().TimeToAdd("clue:" + def.id, Now()),
                       .by = Net::AccountOf(nullptr),
                       .byName = Net::NameOf(nullptr),
                       .title = def.Title(),
                       .text = def.text.Get(),
                       .category = def.category,
                       .source = source.empty() ? clue.where : source,
                       .picture = def.picture == ClueDef::PictureNone     ? ""
                                  : def.picture == ClueDef::PictureSource ? clue.picture
                                                                          : def.picture};
  Apply(Only(found));
  // Without the notebook tool the clue is kept just the same, but the player is not told.
  if (def.notify != ClueDef::Silent && HasTool(KitSettings::Notebook))
    UI::PlayNotice::Tell("kit.toast.clue", found.title, "lightbulb", true);
  Record("clue", found.id, {{"source", found.source}});
  (*ClueAdded)(found.id);
}

// What they found earlier may still be on its way to this device.
void QueltKit::RemoveHere(const std::string& clue) {
  // A clue that is missing from a book already read needs nothing. While the book is still being
  // read, the removal is entered anyway, so that it also covers a clue arriving later; ClueRemoved
  // is raised only if the clue was here.
  const bool isHere = Book().Clue(clue);
  if (!isHere && KitNotebook::IsRead()) return;
  KitNotebook::Share(KitNotebook::Edit().RemoveClue(clue, Now()));
  if (isHere) (*ClueRemoved)(clue);
}

void QueltKit::GiveStart(const RoleDef& role) { GiveAtStart(role.does.clues).Forget(); }

// Clues stand in things that may still be on their way.
Task<> QueltKit::GiveAtStart(std::vector<std::string> clues) {
  while ((*Net::NotReady)()) co_await NextFrame();
  for (const std::string& id : clues) {
    std::optional<SceneClue> clue = co_await QueltClues::Search(id);
    if (!clue) continue;
    // This changes only the local copy of the definition. Found then shows no notice, but still
    // records the clue and raises ClueAdded.
    clue->def.notify = ClueDef::Silent;
    clue->where = QueltLoc::Get("kit.source.role");
    Found(*clue);
  }
}

// ---- what the player writes

void QueltKit::MarkImportant(const std::string& clue, bool on) {
  const NoteClue* now = Book().Clue(clue);
  if (now && now->important != on) KitNotebook::Share(KitNotebook::Edit().SetImportant(clue, on, Now()));
}

// Works as a switch: a second call with the same two clues parts them. Whether they are linked is
// read from the links of `a`, and a clue is never linked to itself.
void QueltKit::Link(const std::string& a, const std::string& b) {
  const NoteClue *first = Book().Clue(a), *second = Book().Clue(b);
  if (!first || !second || a == b) return;
  const bool linked = std::ranges::count(first->links, b) > 0;
  KitNotebook::Share(KitNotebook::Edit().SetLinked(a, b, !linked, Now()));
}

void QueltKit::SetNote(const std::string& clue, std::string_view text) {
  const std::string written = Text::Trim(text);
  // Text that is the same after trimming is not shared again and raises no event.
  if (clue.empty() || written == Book().NoteOn(clue)) return;
  KitNotebook::Share(KitNotebook::Edit().SetNoteOn(clue, written, NewId("n"), Now()));
  (*NoteChanged)();
}

// An id that is not in the book is not taken over: the note gets a new one, so callers must go on
// with the note that is returned.
NoteText QueltKit::WriteNote(const std::string& id, std::string_view text) {
  const NoteText* before = NoteAt(id);
  // A copy, because the edit below changes the list into which `before` points.
  const NoteText note = before ? *before : NoteText{.id = NewId("n")};
  const Notebook change = KitNotebook::Edit().Write(note, Text::Trim(text), Now());
  KitNotebook::Share(change);
  (*NoteChanged)();
  return change.notes.front();
}

// Deleting is writing an empty text, so it reaches others as a change like any other.
void QueltKit::DeleteNote(const std::string& id) {
  if (const NoteText* note = NoteAt(id)) KitNotebook::Share(KitNotebook::Edit().Write(*note, "", Now()));
}

bool QueltKit::Pin(NotePin pin) {
  // The id is made from what is pinned, so that pinning the same thing twice is noticed. Kind
  // "doc", reference "7" and page 3 give "doc:7#3"; page 0 gives "doc:7".
  if (pin.id.empty()) {
    pin.id = pin.kind + ":" + pin.reference;
    if (pin.page > 0) pin.id += "#" + std::to_string(pin.page);
  }
  if (std::ranges::count(Book().pinned, pin.id, &NotePin::id)) {
    PlayNotice::ShowKey("kit.toast.alreadyKept", ToastKind::Info, ToastSeconds);
    return false;
  }
  pin.at = Book().TimeToAdd("pin:" + pin.id, Now());
  Apply({.pinned = {pin}});
  PlayNotice::ShowIcon(QueltLoc::Get("kit.toast.kept", {pin.title}), "flag", ToastKind::Success, ToastSeconds);
  Record("pin", pin.id, {{"kind", pin.kind}});
  return true;
}

void QueltKit::Unpin(const std::string& pin) {
  if (std::ranges::count(Book().pinned, pin, &NotePin::id))
    KitNotebook::Share(KitNotebook::Edit().RemovePin(pin, Now()));
}

// ---- photos, scans, the calculator

int QueltKit::PhotoLimit() {
  const KitSettings* kit = KitSettings::Now();
  // A limit of 0 or less still allows one photo; without settings it is 20.
  return kit ? std::max(kit->photos, 1) : 20;
}

// One that was taken before its session had an id counts only on this device, until the program ends.
int QueltKit::PhotosTaken() {
  const std::string session = QueltSessions::Current();
  return static_cast<int>(std::ranges::count_if(Book().photos, [&](const NotePhoto& photo) {
    return IsMine(photo) && (photo.session.empty() ? KitPhotos::WasTakenHere(photo) : photo.session == session);
  }));
}

// Counts over sessions, unlike PhotosTaken. No subject gives 0, not the number of photos.
int QueltKit::PhotosOf(std::string_view subject) {
  return subject.empty() ? 0 : static_cast<int>(std::ranges::count_if(Book().photos, [&](const NotePhoto& photo) {
    return IsMine(photo) && std::ranges::count(photo.subjects, subject);
  }));
}

NotePhoto QueltKit::NewPhoto() {
  return {.id = NewId("p"), .at = Now(), .by = Net::AccountOf(nullptr), .session = QueltSessions::Current()};
}

void QueltKit::AddPhoto(const KitNotebook::Place& place, const NotePhoto& photo, std::string jpeg) {
  KitNotebook::SharePhoto(place, photo, std::move(jpeg));
  // The photo belongs to the book given by `place`. If the player has another book by now, it is
  // still shared there, but neither recorded nor announced here.
  if (!place.IsSameBook(KitNotebook::PlaceNow())) return;
  Record("photo", photo.id, {{"subjects", photo.subjects}});
  (*PhotoTaken)(photo);
}

void QueltKit::RaiseScanned(const std::string& subject, const std::string& name) {
  // Set before the event, so HasScanned is already true for those who listen.
  PersonValues::Show(ScannedOnce, subject, 1);
  Record("scan", subject, {{"name", name}});
  (*Scanned)(subject, name);
}

bool QueltKit::HasScanned(std::string_view subject) {
  return PersonValues::Of(nullptr, ScannedOnce, std::string(subject)).has_value();
}
void QueltKit::SetResult(double value) {
  *KitTools::result = value;
  // Here the result is only a float: 16777217 becomes 16777216. LastResult returns the full
  // double.
  PersonValues::Show(LastSum, "", static_cast<float>(value));
}
std::optional<double> QueltKit::LastResult() { return *KitTools::result; }

// ---- helpers

std::string QueltKit::Owner(const RoomPlayer* player) {
  // A team's book needs both the setting and a team; a player without a team keeps one under their
  // account. TeamBook goes by the "team-" in front, so the two must change together.
  const KitSettings* kit = KitSettings::Now();
  const std::string_view team = QueltPlayers::TeamOf(player);
  if (kit && kit->notebook == KitSettings::PerTeam && !team.empty()) return "team-" + std::string(team);
  return Net::AccountOf(player == Net::Me() ? nullptr : player);
}

std::string QueltKit::IconOf(std::string_view tool) {
  if (tool == KitSettings::Camera) return "photo_camera_lg";
  if (tool == KitSettings::Scanner) return "scan";
  return tool == KitSettings::Calculator ? "calculate" : "description";
}

std::string QueltKit::Clock(std::string_view time) {
  const std::optional<Moment> moment = Dates::Parse(time);
  return moment ? Dates::FormatLocal(*moment, "HH:mm") : "";
}

// In UTC, since these times go to other devices; Clock turns them into local time.
std::string QueltKit::Now() { return Dates::Utc(Dates::Now()); }
std::string QueltKit::NewId(std::string_view beginning) {
  // Eight hex digits follow the beginning, so "n" gives nine characters, such as "n3fa09c1b".
  return std::string(beginning) + Secure::HexId().substr(0, 8);
}

// ---- what others say

void QueltKit::HearPlayer(RoomPlayer* player, const RoomTable& changes) {
  // Values of other players do not touch the tools here; no player means this device.
  if (player && player != Net::Me()) return;
  if (changes.Find(std::string_view(ToolsKey)) || changes.Find(std::string_view("rl"))) (*ToolsChanged)();
}

void QueltKit::Boot() {
  for (const char* kind : {ClueNotice, ToolNotice}) Net::KeepUntilHeard(kind);
  Net::OnNotice(ClueNotice, &QueltKit::HearClue,
                [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"kit_add_clue", "kit_remove_clue"}); });
  Net::OnNotice(ToolNotice, &QueltKit::HearTool,
                [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"kit_tool"}); });
  Net::OnNotice(
      OpenNotice,
      [](RoomPlayer*, const std::string& tool) {
        (*OpenAsked)(tool);
        KitFinder::OnlyForNow(tool);
      },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"kit_open"}); });
  Net::PlayerChanged->Listen(Action<RoomPlayer*, const RoomTable&>(&QueltKit::HearPlayer));
  // Tools are worked out when asked for and not kept, so whoever shows them has to hear that the
  // setup is another.
  QueltPlayers::SetupChanged->Listen(Action<>([] { (*ToolsChanged)(); }));
  PlayValues::PersonForgets->Listen(Action<>([] {
    for (const NotePhoto& photo : Book().photos) earlierPhotos->insert(photo.id);
  }));
  QueltSessions::DescribePlayer->Listen(
      Action<RoomPlayer*, Json&>([](RoomPlayer* player, Json& state) { state["clues"] = Count({}, player); }));
  QueltInfo::hasClue->Add([](const std::string& clue) { return Has(nullptr, clue); });
  RoleGifts::Add(&GiveStart);
  KitNotebook::Boot();
}

}  // namespace Quelt::Creator
