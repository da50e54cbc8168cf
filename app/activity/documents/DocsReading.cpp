// How far people read: what counts, who hears it, and where it is kept.
#include "app/activity/documents/DocPages.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/flow/PersonValues.h"
#include "app/backend/client/Outbox.h"
#include "app/backend/session/PersonMemory.h"
#include "app/network/hub/HubRoom.h"
#include "app/network/hub/PlayValues.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/hub/QueltSessions.h"
#include "app/space/elements/QueltRecords.h"
#include "base/Numbers.h"
#include "base/Only.h"
#include "base/words/Dates.h"
#include "engine/scene/Application.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

// The least time between two sends from OnFrame. Leaving the room, a new session and
// QueltDocs::Flush send without waiting for it.
constexpr double SendEvery = 10;  // seconds
// A section asks for at least 3 seconds, which is also what 150 words come to; 400 words ask for
// 400 * 0.02 = 8 seconds.
constexpr float LeastSeconds = 3, SecondsPerWord = 0.02f;
constexpr float LongestStep = 1;  // seconds; a device that slept was not read

// Readings by scene; 0 outside of scenes. A person's reading in one scene says nothing about the others.
PerPerson<std::map<int, DocReadings>> readings;

Task<bool> FlushBeforeEnd() {
  QueltDocs::Flush();
  co_return true;
}

// Sends what was read to the session in which it was read, also when that is over.
class ReadingKeeper final : public Component {
 public:
  static inline Only<ReadingKeeper> Instance;
  int scene = 0;

  void OnCreate() override {
    Instance = this;
    Net::InRoomChanged->Listen(this, &ReadingKeeper::HearRoom);
    QueltSessions::Changed->Listen(this, &ReadingKeeper::HearSession);
    PlayValues::PersonForgets->Listen(this, [this] { forgotten_ = QueltSessions::Current(); });
    Application::Now().mayClose.push_back(&FlushBeforeEnd);
    // A room entered before this component existed gave it no signal, so that entry is made up for
    // here.
    if (Net::Online()) HearRoom(true);
  }
  void OnFrame() override {
    if (!dirty_ || Clock::RealTime() < nextSend_) return;
    nextSend_ = Clock::RealTime() + SendEvery;
    Flush();
  }
  // Fixes the route at the first change that is still unsent. Later changes keep it until Flush
  // clears dirty_, so the reading goes to the session it belongs to even if another has begun.
  // Without a session or an account the route stays empty, and Flush then posts nothing.
  void Note() {
    if (dirty_ && visit_ == PersonMemory::Visit()) return;
    const std::string session = QueltSessions::InRoute(), user = Net::AccountOf(nullptr);
    dirty_ = true;
    visit_ = PersonMemory::Visit();
    route_ = session.empty() || user.empty() ? "" : "Sessions/reading/" + session + "/" + user;
  }
  void Flush() {
    for (const auto& [reference, reading] : (*readings)[scene]) {
      PersonValues::Show(QueltDocs::ShareKey, reference, static_cast<float>(reading.percent));
      PersonValues::Show(QueltDocs::SecondsKey, reference, std::nearbyint(reading.seconds));
    }
    // The exchange stands first, so the mark is cleared even when there is no route or the visit
    // has changed; such reading is not posted later either, unless a new Note marks it. What is
    // posted is the reading of the whole scene, not just what changed.
    if (!std::exchange(dirty_, false) || route_.empty() || visit_ != PersonMemory::Visit()) return;
    Outbox::Post(route_, {{"docs", (*readings)[scene].Write()}});
  }

 private:
  void HearRoom(bool in) {
    // Counted on entering and on leaving, so that a Load still waiting from an earlier entry sees
    // another number and gives up.
    ++entry_;
    if (in) {
      const JoinedRoom* room = HubRoom::Now().Here();
      scene = room ? QueltSessions::SceneOf(room->name) : 0;
      Load(*Net::Rejoined).Forget();
      return;
    }
    // The order matters: Flush and Leave both work on the readings of the current scene, and Leave
    // may erase what Flush has to send. The scene goes back to 0 last.
    Flush();
    Leave();
    scene = 0;
  }
  void Leave() {
    if (!QueltDocs::KeepsReading()) readings->erase(scene);
    session_.clear();
  }
  // After the end of a session the next one begins in the same room.
  void HearSession() {
    // With session_ empty, a first session A takes over what was read before it began. From A to
    // B, or from A to none, the reading is flushed and then dropped, unless the scene keeps it.
    if (scene == 0 || QueltSessions::Current() == session_) return;
    const bool next = !session_.empty();
    // Must come before new reading is noted: while dirty_ is set, Note keeps the old route, and
    // pages read in the new session would go to the old one.
    Flush();
    if (next) Leave();
    session_ = QueltSessions::Current();
  }
  // Brings back earlier reading after an entry. It looks every half second until there is a
  // session and NotReady no longer holds, and it ends without a request for someone who newly
  // joins a scene that doesn't keep reading.
  Task<> Load(bool rejoined) {
    const int entry = entry_;
    const std::string user = Net::AccountOf(nullptr);
    while (QueltSessions::Current().empty() || (*Net::NotReady)()) {
      co_await RealSeconds(0.5);
      if (entry != entry_) co_return;
    }
    // Asked only after the wait, because KeepsReading answers false as long as no SceneDocs is
    // found.
    const bool keeps = QueltDocs::KeepsReading();
    if (user.empty() || (!rejoined && !keeps)) co_return;
    // What they had read before they began anew doesn't come back with the line.
    if (!keeps && forgotten_ == QueltSessions::Current()) co_return;
    const QueltCreatorApi::Reply reply = co_await QueltCreatorApi::Insist(
        "Sessions/reading/" + QueltSessions::Current() + "/" + user + (keeps ? "" : "?only=session"));
    // The room may have changed during the request; scene would then name another one, and the
    // merge would mix the two.
    if (entry != entry_ || !reply.ok) co_return;
    // Pages read meanwhile stay, and may have been sent without the rest.
    DocReadings& here = (*readings)[scene];
    // Taken before the merge, which can fill an empty map. Only if something was read meanwhile
    // does the merged whole need sending again.
    const bool began = !here.empty();
    here.Merge(DocReadings::Read(PartOf(reply.data, "docs")));
    if (began) Note();
  }

  std::string route_, session_, forgotten_;
  bool dirty_ = false;
  int visit_ = -1, entry_ = 0;
  double nextSend_ = 0;
};

// Gives scene 0 until the keeper exists, and adds an empty entry for a scene not seen before.
// Leave can erase that entry, so don't hold the reference across a change of room or session.
DocReadings& Here() { return (*readings)[ReadingKeeper::Instance ? ReadingKeeper::Instance->scene : 0]; }
void Note() {
  if (ReadingKeeper::Instance) ReadingKeeper::Instance->Note();
}

// Looks without adding. Reading would create an entry for a document that was merely asked about,
// and Flush would then show and send it.
const DocReading* Find(const std::string& reference) {
  const DocReadings& here = Here();
  const auto known = here.find(reference);
  return known == here.end() ? nullptr : &known->second;
}

bool Has(const std::vector<std::string>& list, const std::string& reference) {
  return std::ranges::find(list, reference) != list.end();
}

}  // namespace

// ---- what one has read

DocReading& QueltDocs::Reading(const std::string& reference) { return Here()[reference]; }

const DocReadings& QueltDocs::ReadHere() { return Here(); }

int QueltDocs::ReadShare(const std::string& reference) {
  const DocReading* reading = Find(reference);
  return reading ? reading->percent : 0;
}

float QueltDocs::SecondsOn(const std::string& reference) {
  const DocReading* reading = Find(reference);
  return reading ? reading->seconds : 0;
}

std::vector<std::string> QueltDocs::ReadList(const RoomPlayer* player) {
  const std::string_view kept = Net::Info(player ? player : Net::Me(), ReadKey);
  // A missing or unreadable list counts as an empty one.
  return kept.empty() ? std::vector<std::string>() : Record::Read<std::vector<std::string>>(kept).OrDefault();
}

bool QueltDocs::HasRead(const std::string& reference, const RoomPlayer* player) {
  // One's own percentage answers first; for other people there is just the list they carry in
  // their player info.
  if ((!player || player == Net::Me()) && ReadShare(reference) > 99) return true;
  return Has(ReadList(player), reference);
}

bool QueltDocs::HasReadSection(const std::string& reference, const std::string& section) {
  const DocReading* reading = Find(reference);
  return reading && reading->HasRead(section);
}

bool QueltDocs::KeepsReading() {
  const std::vector<SceneDocs*> scene = QueltRecords::All<SceneDocs>(SceneDocsBlock::Block);
  // The first SceneDocs decides for the whole scene, and a scene without one doesn't keep reading.
  return !scene.empty() && scene[0]->block().keepReading;
}

// ---- while one reads

float QueltDocs::SecondsFor(int words) { return std::max(static_cast<float>(words) * SecondsPerWord, LeastSeconds); }

void QueltDocs::RaiseOpened(const DocView& view) {
  DocReading& reading = Reading(view.reference);
  // The time of the first opening stays, while name and version follow the latest one.
  if (!reading.opened) reading.opened = Dates::Utc(Dates::Now());
  reading.name = view.title;
  reading.version = view.version;
  Note();
  QueltSessions::Record(
      {.sys = "docs", .type = "open", .ref = view.reference, .ver = view.version, .data = Json{{"title", view.title}}});
  (*Opened)(view.reference);
}

void QueltDocs::RaisePaged(const std::string& reference, int page) { (*Paged)(reference, page); }

void QueltDocs::RaiseSearch(const std::string& where, const std::string& words, int hits) {
  QueltSessions::Record({.sys = "docs", .type = "search", .ref = where, .data = Json{{"text", words}, {"hits", hits}}});
  (*Searched)(where, words, hits);
}

// Called with the time since the last step. The caller holds seen, the seconds per section, and
// seenTo, how far down the page has been in view. The document gains the time once, but each
// section that has come into view on this page gains it in full.
void QueltDocs::Tick(const DocView& view, int page, float seconds, std::map<std::string, float>& seen, float seenTo) {
  constexpr float Nearly = 0.02f;
  seconds = std::clamp(seconds, 0.0f, LongestStep);
  Reading(view.reference).seconds += seconds;
  Note();
  for (const DocSection& section : view.sections) {
    if (section.page != page || section.top > seenTo) continue;
    const float soFar = seen[section.id] += seconds;
    DocReading& reading = Reading(view.reference);
    // A section counts once it has had its time and its end was in view, give or take 0.02: with
    // seenTo at 0.80, a bottom at 0.81 passes and one at 0.83 doesn't.
    if (soFar < SecondsFor(section.words) || section.bottom > seenTo + Nearly || reading.HasRead(section.id)) continue;
    reading.read.push_back(section.id);
    const int before = std::exchange(reading.percent, view.Percent(reading.read));
    // True just at the step across 99, say from 80 to 100, so sections read afterwards don't
    // finish the document again.
    const bool done = before <= 99 && reading.percent > 99;
    (*SectionRead)(view.reference, section.id);
    for (const DocClue& clue : section.clues) (*ClueRead)(view, clue);
    if (done) Done(view);
  }
  // Pages read on several devices can make up the whole document, though each device knew only its part.
  DocReading& reading = Reading(view.reference);
  // Reached with as many sections read as the document has but a percentage still at 99 or less,
  // as a merge can leave it. If the loop above has just finished the document, this returns and
  // Done isn't run twice.
  if (reading.percent > 99 || view.sections.empty() || reading.read.size() < view.sections.size()) return;
  reading.percent = std::max(reading.percent, view.Percent(reading.read));
  if (reading.percent > 99) Done(view);
}

void QueltDocs::Done(const DocView& view) {
  std::vector<std::string> through = ReadList();
  // The list holds a document once, but the record and the signal below go out each time Done
  // runs.
  if (!Has(through, view.reference)) {
    through.push_back(view.reference);
    Net::SetInfo(Net::Me(), ReadKey, Record::Write(through));
  }
  QueltSessions::Record({.sys = "docs",
                         .type = "read",
                         .ref = view.reference,
                         .ver = view.version,
                         .data = Json{{"seconds", Numbers::RoundToInt(SecondsOn(view.reference))}}});
  (*Finished)(view.reference);
}

// ---- keeping it

void QueltDocs::Flush() {
  if (ReadingKeeper::Instance) ReadingKeeper::Instance->Flush();
}

// No value means that the request failed, which callers can tell from a reading that is empty. The
// strings come by value because they must outlive the wait.
Task<std::optional<DocReadings>> QueltDocs::ReadingOf(std::string session, std::string user) {
  const QueltCreatorApi::Reply reply =
      co_await QueltCreatorApi::Get("Sessions/reading/" + session + "/" + user + "?only=session");
  if (!reply.ok) co_return std::nullopt;
  co_return DocReadings::Read(PartOf(reply.data, "docs"));
}

// Until this has run, Note and Flush do nothing and readings gather under scene 0.
void QueltDocs::BootReading() { Scenes::Kept().Add("QueltDocs").Add<ReadingKeeper>(); }

}  // namespace Quelt::Creator
