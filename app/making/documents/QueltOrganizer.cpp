/*
 * Keeps a person's folders, favourites, last use and scene links for each kind of document, both
 * in the local settings and in a file in their account. Reading and editing go through Current,
 * which loads the data of whoever is signed in now. An edit ends in Touched, which stores it here,
 * raises Changed and starts a delayed Sync. Sync repeats ExchangeOnce until account and device
 * agree, merging both sides against the state they last shared. All of this works on one per-run
 * state, so code that has waited must check again whose data it holds.
 */
#include "app/making/documents/QueltOrganizer.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/making/documents/LibrarySort.h"
#include "app/making/documents/QueltLibraryUsage.h"
#include "app/making/library/QueltLibraryFiles.h"
#include "base/Log.h"
#include "base/Text.h"
#include "base/data/Settings.h"
#include "base/words/Dates.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"
#include "rooms/web/WebRequest.h"

namespace Quelt::Creator {

namespace {

constexpr float LongestWait = 30;  // seconds
constexpr int Attempts = 3;

struct OrganizerState {
  OrganizerData data, synced;  // synced: as the account had it when both were the same
  std::string loadedFor;
  // again asks the running sync for one more round; syncing keeps a second loop from starting
  // beside it.
  bool loaded = false, syncing = false, again = false;
  int changes = 0;
  QueltLibraryUsage::Uses uses;  // of the open scene
  int64_t usesFrame = -1;
};
PerRun<OrganizerState> organizer;

int64_t Now() { return Dates::WholeSeconds(Dates::Now()); }

std::optional<OrganizerData> Parse(const std::string& text) {
  if (text.empty()) return std::nullopt;
  Reading<OrganizerData> read = Record::Read<OrganizerData>(text);
  if (!read) Log::Warning("[QueltOrganizer] Unreadable: " + read.why);
  return read ? std::optional(*std::move(read)) : std::nullopt;
}

void KeepHere() {
  Settings::SetText(std::string(QueltOrganizer::PrefKey) + organizer->loadedFor, Record::Write(organizer->data));
}

// ---- with the account

struct AccountFile {
  int64_t id = 0;
  std::string link;
  std::optional<OrganizerData> data;  // none if it can't be read here
};

// False when it can't be read right now.
Task<bool> Fetch(std::shared_ptr<AccountFile> file) {
  ApiConnection* api = ApiConnection::Instance.Get();
  if (!api) co_return false;
  const std::string& link = file->link;
  const char* joint = link.find('?') == std::string::npos ? "?" : "&";
  for (int attempt = 0; attempt < Attempts; ++attempt) {
    auto request = Make<WebRequest>("GET", api->Link(link) + joint + "t=" + std::to_string(Now()));
    co_await api->SendWithTimeout(request, QueltCreatorApi::Seconds);
    // A missing file counts as read, with no data, so ReadAccount skips it. Tested before the
    // error, it isn't tried again.
    if (request->status == 404) co_return true;
    if (!request->error.empty()) continue;
    file->data = Parse(request->body);
    co_return true;
  }
  co_return false;
}

// None means the account couldn't be read, an empty list that it has no usable file. ExchangeOnce
// relies on the difference: it makes a new file only for the latter.
Task<std::optional<std::vector<AccountFile>>> ReadAccount() {
  const QueltCreatorApi::Reply reply =
      co_await QueltCreatorApi::Insist("libraries?type=DATA&folder=quelt%2Forganizer&limit=20");
  if (!reply.ok || !reply.data.is_array()) co_return std::nullopt;
  std::vector<AccountFile> files;
  for (const Json& row : reply.data) {
    auto file = std::make_shared<AccountFile>(AsWhole(PartOf(row, "id")).value_or(0), TextOf(row, "fichier"));
    if (!co_await Fetch(file)) co_return std::nullopt;
    // A newer program may have written it: it stays as it is, and this one keeps a file of its own.
    if (file->data) files.push_back(std::move(*file));
  }
  co_return files;
}

// Done: both sides are the same. Again: another round at once. Failed: another round after a
// pause.
enum class Exchange { Done, Again, Failed };

// The folders of one person never go to the account of the next one who signs in on this device.
bool IsHere(const std::string& who) { return organizer->loadedFor == who && LibrarySort::Who() == who; }

// Reads, merges, and writes what is news for the account. Nothing is written without having read.
Task<Exchange> ExchangeOnce(std::string who) {
  if (!IsHere(who)) co_return Exchange::Failed;
  std::optional<std::vector<AccountFile>> files = co_await ReadAccount();
  if (!files || !IsHere(who)) co_return Exchange::Failed;
  const bool known = !files->empty();
  const OrganizerData there = known ? *files->front().data : OrganizerData();
  // A merge of three: the last shared state, this device, the account. Without an account file the
  // shared state counts as empty, so what is absent there isn't taken for removed.
  OrganizerData merged = OrganizerData::Merge(known ? organizer->synced : OrganizerData(), organizer->data, there);
  // Two devices may have made the first one at the same time.
  for (size_t i = 1; i < files->size(); ++i) merged = OrganizerData::Merge({}, merged, *(*files)[i].data);
  if (!(merged == organizer->data)) {
    organizer->data = merged;
    KeepHere();
    (*QueltOrganizer::Changed)();
  }
  if (!known || !(merged == there)) {
    QueltLibraryFiles::File file{.name = std::string(QueltOrganizer::FileName),
                                 .bytes = Record::Write(merged),
                                 .type = "DATA",
                                 .mime = "application/json",
                                 .folder = std::string(QueltOrganizer::ServerFolder)};
    QueltLibraryFiles::Stored stored =
        known ? co_await QueltLibraryFiles::Replace(files->front().id, files->front().link, std::move(file))
              : co_await QueltLibraryFiles::Store(std::move(file));
    if (!stored && stored.why == QueltLibraryFiles::Refused) co_return Exchange::Again;
    if (!stored) {
      Log::Warning("[QueltOrganizer] Not saved to the account: " + stored.why);
      co_return Exchange::Failed;
    }
  }
  // Their content is in the first file by now. Removed any sooner, it could be lost when the write
  // fails.
  for (size_t i = 1; i < files->size(); ++i) QueltLibraryFiles::Forget((*files)[i].id);
  if (organizer->loadedFor != who) co_return Exchange::Failed;
  // Only now do both sides hold this state. Set earlier, a failed write would make the next merge
  // take what the account lacks for removed there.
  organizer->synced = merged;
  Settings::SetText(std::string(QueltOrganizer::SyncedKey) + who, Record::Write(merged));
  // An edit may have come in during the upload; it is not in merged and needs another round.
  co_return organizer->data == merged ? Exchange::Done : Exchange::Again;
}

// Runs one loop at a time. A call during a running one only sets again, which that loop sees after
// its current exchange.
Task<> Sync() {
  organizer->again = true;
  if (organizer->syncing || QueltCreatorApi::Token().empty()) co_return;
  organizer->syncing = true;
  const std::string who = organizer->loadedFor;
  float pause = 1;
  while (organizer->again && organizer->loadedFor == who) {
    organizer->again = false;
    const Exchange outcome = co_await ExchangeOnce(who);
    if (outcome == Exchange::Done) continue;
    organizer->again = true;
    if (outcome == Exchange::Again) continue;
    co_await RealSeconds(pause);
    // Pauses of 1, 2, 4, 8, 16 and then 30 seconds.
    pause = std::min(pause * 2, LongestWait);
  }
  organizer->syncing = false;
  // The loop was for the person before. A Sync that Current started for the new one left at once
  // because syncing was set, so it is started here.
  if (organizer->loadedFor != who) Sync().Forget();
}

// Only the last of several quick changes goes on: with changes at 0 and 1.5 seconds, the first
// wakes at 2, finds the count moved and stops; the second saves at 3.5.
Task<> SyncSoon() {
  const int change = ++organizer->changes;
  co_await RealSeconds(QueltOrganizer::SaveAfter);
  if (change != organizer->changes) co_return;
  Settings::Save();  // the account may be out of reach for long
  co_await Sync();
}

// ---- what is known here

OrganizerData& Current() {
  const std::string who = LibrarySort::Who();
  if (!organizer->loaded || organizer->loadedFor != who) {
    organizer->loaded = true;
    organizer->loadedFor = who;
    const std::optional<OrganizerData> kept = Parse(Settings::Text(std::string(QueltOrganizer::PrefKey) + who));
    organizer->data = kept.value_or(OrganizerData());
    // Without what was here, nothing was removed here either.
    organizer->synced =
        kept ? Parse(Settings::Text(std::string(QueltOrganizer::SyncedKey) + who)).value_or(OrganizerData())
             : OrganizerData();
    Sync().Forget();
  }
  return organizer->data;
}

// The reference leads into data that a sync or a change of person replaces, so don't keep it
// across a wait.
OrganizerData::Kind& Of(const std::string& kind) { return Current().kinds[kind]; }

// Call it after the edit, which has loaded the right person's data through Of; here the data is
// taken as it stands.
void Touched() {
  organizer->data.stamp = Now();
  KeepHere();
  (*QueltOrganizer::Changed)();
  SyncSoon().Forget();
}

// True if the link is new. It isn't saved here: the callers go on to MarkOpened, which does that.
bool LinkToScene(const std::string& kind, const std::string& id) {
  const int scene = QueltOrganizer::SceneId();
  if (scene < 1) return false;
  std::vector<int32_t>& scenes = Of(kind).scenes[id];
  if (std::ranges::find(scenes, scene) != scenes.end()) return false;
  scenes.push_back(scene);
  return true;
}

// Gathered once per frame, since BelongsHere may be asked about many documents in a row and would
// run every source each time.
const QueltLibraryUsage::Uses& SceneUsesNow() {
  if (organizer->usesFrame != Clock::Frame()) {
    organizer->usesFrame = Clock::Frame();
    organizer->uses = QueltLibraryUsage::SceneUses();
  }
  return organizer->uses;
}

}  // namespace

// ---- folders

const std::vector<std::string>& QueltOrganizer::Folders(const std::string& kind) { return Of(kind).folders; }

std::string QueltOrganizer::FolderOf(const std::string& kind, const std::string& id) {
  const auto& at = Of(kind).at;
  auto found = at.find(id);
  return found == at.end() ? "" : found->second;
}

int QueltOrganizer::CountIn(const std::string& kind, std::string_view folder) {
  return static_cast<int>(std::ranges::count_if(Of(kind).at, [&](const auto& one) { return one.second == folder; }));
}

bool QueltOrganizer::AddFolder(const std::string& kind, std::string_view name) {
  const std::string trimmed = Text::Trim(name);
  if (trimmed.empty() || Of(kind).FindFolder(trimmed)) return false;
  Of(kind).MakeFolder(trimmed);
  Touched();
  return true;
}

// from is a copy: a reference into Folders would change with the assignment below, and the
// documents under the old name would no longer be found.
bool QueltOrganizer::RenameFolder(const std::string& kind, std::string from, std::string_view to) {
  const std::string name = Text::Trim(to);
  OrganizerData::Kind& all = Of(kind);
  auto folder = std::ranges::find(all.folders, from);
  if (name.empty() || folder == all.folders.end()) return false;
  if (const std::string* taken = all.FindFolder(name); taken && taken != &*folder) return false;
  *folder = name;
  all.Sort();
  for (auto& [id, at] : all.at) {
    if (at == from) at = name;
  }
  Touched();
  return true;
}

// name is a copy, as in RenameFolder: a reference into the folders would not survive the first
// erase, and the second one still needs it.
void QueltOrganizer::DeleteFolder(const std::string& kind, std::string name) {
  OrganizerData::Kind& all = Of(kind);
  std::erase(all.folders, name);
  std::erase_if(all.at, [&](const auto& one) { return one.second == name; });
  Touched();
}

void QueltOrganizer::Move(const std::string& kind, const std::string& id, std::string_view folder) {
  if (id.empty()) return;
  const std::string name = Text::Trim(folder);
  OrganizerData::Kind& all = Of(kind);
  if (name.empty())
    all.at.erase(id);
  else
    all.at[id] = all.MakeFolder(name);
  Touched();
}

// ---- documents

bool QueltOrganizer::IsFavourite(const std::string& kind, const std::string& id) {
  const auto& favourites = Of(kind).fav;
  return std::ranges::find(favourites, id) != favourites.end();
}

void QueltOrganizer::SetFavourite(const std::string& kind, const std::string& id, bool on) {
  auto& favourites = Of(kind).fav;
  std::erase(favourites, id);
  if (on) favourites.push_back(id);
  Touched();
}

int64_t QueltOrganizer::LastUsed(const std::string& kind, const std::string& id) {
  const auto& used = Of(kind).used;
  auto found = used.find(id);
  return found == used.end() ? 0 : found->second;
}

void QueltOrganizer::MarkOpened(const std::string& kind, const std::string& id) {
  if (id.empty()) return;
  Of(kind).used[id] = Now();
  Touched();
}

// Links the document to the open scene and, if it has no folder yet, files it under the scene's
// name. MarkOpened comes last because it saves all of these changes.
void QueltOrganizer::Made(const std::string& kind, const std::string& id) {
  if (id.empty()) return;
  LinkToScene(kind, id);
  const std::string scene = SceneName();
  if (!scene.empty() && FolderOf(kind, id).empty()) Of(kind).at[id] = Of(kind).MakeFolder(scene);
  MarkOpened(kind, id);
}

void QueltOrganizer::UsedHere(const std::string& kind, const std::string& id) {
  if (id.empty()) return;
  LinkToScene(kind, id);
  MarkOpened(kind, id);
}

// Any one of three signs is enough: a folder named like the scene, a link from Made or UsedHere,
// or a use that the scene's sources report.
bool QueltOrganizer::BelongsHere(const std::string& kind, const std::string& id) {
  const int scene = SceneId();
  if (scene < 1 || id.empty()) return false;
  const OrganizerData::Kind& all = Of(kind);
  if (auto at = all.at.find(id); at != all.at.end() && at->second == SceneName()) return true;
  auto scenes = all.scenes.find(id);
  if (scenes != all.scenes.end() && std::ranges::find(scenes->second, scene) != scenes->second.end()) return true;
  // The "@" keeps ids apart that begin alike: q1 matches "quizzes:q1" and "quizzes:q1@3", but not
  // "quizzes:q12".
  const std::string use = QueltLibraryUsage::Item(kind, id), pinned = use + "@";
  return std::ranges::any_of(SceneUsesNow(),
                             [&](const std::string& one) { return one == use || one.starts_with(pinned); });
}

bool QueltOrganizer::WasSeenHere(const std::string& kind, const std::string& id) {
  return Of(kind).scenes.contains(id);
}

void QueltOrganizer::Forget(const std::string& kind, const std::string& id) {
  OrganizerData::Kind& all = Of(kind);
  all.at.erase(id);
  std::erase(all.fav, id);
  all.used.erase(id);
  all.scenes.erase(id);
  Touched();
}

int QueltOrganizer::SceneId() { return TPSaver::SceneId(); }

std::string QueltOrganizer::SceneName() {
  SceneData* scene = SceneId() > 0 ? SceneData::instance.Get() : nullptr;
  if (!scene) return {};
  const std::string name = Text::Trim(scene->sceneName);
  return name.empty() ? Text::Trim(scene->tpName) : name;
}

// Current comes first, so that loadedFor is right when Sync reads it.
void QueltOrganizer::Refresh() {
  Current();
  Sync().Forget();
}

}  // namespace Quelt::Creator
