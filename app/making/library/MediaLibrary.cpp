/*
 * Keeps one person's library in memory and sends changes of it to the backend. Requests go through
 * Send, which turns failures into a reason in words; Refresh reads the pages into the index, and
 * Add, Update and Delete alter it once the backend has agreed. They share one State, fetched
 * through Mine, which starts afresh when somebody else is signed in, so work that waits checks the
 * serial or the person before it goes on. Listeners hear of changes through FileChanged and
 * Changed.
 */
#include "app/making/library/MediaLibrary.h"

#include <set>
#include <unordered_set>

#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/ApiRequest.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/UserData.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/library/FilePreview.h"
#include "app/making/library/LibraryFolders.h"
#include "base/Log.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"
#include "rooms/web/UrlPart.h"

namespace Quelt::Library {

using Creator::QueltCreatorApi;
using UI::QueltLoc;

namespace {

constexpr std::string_view Name = "[MediaLibrary] ";
constexpr size_t PagesAtOnce = 4;
constexpr int MostPages = 200, AnswerSeconds = 30;

// Picks the words people get to read: the "error" of a JSON answer, else the start of the body as
// it came, or a general sentence for a blank body.
std::string Refusal(const std::string& body) {
  if (Text::IsBlank(body)) return QueltLoc::Get("common.serverNoReason");
  Reading<Json> tree = ReadJson(body);
  const std::string error = tree ? TextOf(*tree, "error") : "";
  return error.empty() ? Text::Cut(body, 200) : error;
}

// Why a change was refused; empty when it wasn't.
std::string Objection(const std::string& body) {
  // An answer that isn't JSON or lacks a true "success" counts as a refusal, whatever its status
  // was.
  Reading<Json> tree = ReadJson(body);
  return tree && FlagOf(*tree, "success") ? "" : Refusal(body);
}

std::string WithoutEnding(const std::string& fileName) { return fileName.substr(0, fileName.rfind('.')); }

std::string Route(const LibraryItem& item) { return std::string(MediaLibrary::Path) + "/" + std::to_string(item.id); }

}  // namespace

// Who asked. What comes for somebody who has gone meanwhile is nobody's business.
struct MediaLibrary::Person {
  std::string id, token;
  Person() {
    if (UserData* user = UserData::Instance.Get()) {
      id = user->id;
      token = user->token;
    }
  }
  bool Gone() const {
    const Person now;
    // Just having or lacking a token is compared, so a token renewed for the same person while a
    // request runs doesn't discard its answer.
    return now.id != id || now.token.empty() != token.empty();
  }
};

// folders holds a pointer to index, so a State is made in place and must not be copied or moved.
struct MediaLibrary::State {
  std::string owner;
  std::vector<LibraryItem> index;
  LibraryFolders folders;
  std::vector<std::string> leaving;                     // folders whose files are on their way out
  std::map<int, std::optional<LibraryItem>> meanwhile;  // changed here while the index was read
  std::set<int> pictureSent;
  bool indexing = false, ready = false, failed = false;
  int serial = 0;  // of the latest read
};

// A change of person replaces the State on the next call, so fetch it again after a wait instead
// of relying on an earlier reference. reads outlives the State and gives each new one another
// serial.
MediaLibrary::State& MediaLibrary::Mine() {
  static PerRun<std::optional<State>> kept;
  static PerRun<int> reads{0};
  std::optional<State>& state = *kept;
  if (const Person now; !state || state->owner != now.id) {
    state.emplace();
    state->owner = now.id;
    state->serial = ++*reads;
    state->folders.Open(now.id);
    state->folders.Count(state->index);
  }
  return *state;
}

// ---- asking

Task<Reading<std::string>> MediaLibrary::Send(std::string method, std::string path, Parts parts, Sending sending) {
  using Answer = Reading<std::string>;
  const Person who;
  const bool adds = method == "POST", carries = adds || method == "PUT";
  Creator::ApiRequest request{.method = method,
                              .route = path,
                              .parts = std::move(parts),
                              .seconds = carries ? 0 : AnswerSeconds,
                              .progress = sending.progress,
                              .cancel = sending.cancel};
  const QueltCreatorApi::Answer answer =
      co_await (adds ? QueltCreatorApi::Upload(std::move(request)) : QueltCreatorApi::Ask(std::move(request)));
  // A cancelled request that succeeded all the same is reported as a success, since the backend
  // has carried it out. For a person who has gone even a success is dropped.
  if (who.Gone() || (sending.cancel.Requested() && !answer->error.empty()))
    co_return Answer::Failed(CacheSystem::CancelledReason);
  if (answer->error.empty()) {
    sending.progress(1);
    co_return answer->body;
  }
  // The body is worth reading from status 400 up and where it isn't blank; otherwise the request's
  // own error has to do.
  const std::string why = answer->status < 400 || Text::IsBlank(answer->body) ? answer->error : Refusal(answer->body);
  Log::Warning(std::string(Name) + method + " " + path + " failed (" + std::to_string(answer->status) + "): " + why);
  co_return Answer::Failed(why);
}

Task<Reading<LibraryPage>> MediaLibrary::List(LibraryQuery query) {
  using Answer = Reading<LibraryPage>;
  std::string path = std::string(Path) + "?page=" + std::to_string(std::max(query.page, 1)) +
                     "&limit=" + std::to_string(query.limit < 1 ? PageSize : query.limit);
  if (!query.type.empty()) path += "&type=" + UrlPart(query.type);
  if (!Text::IsBlank(query.query)) path += "&query=" + UrlPart(Text::Trim(query.query));
  if (query.folder && !query.folder->empty()) path += "&folder=" + UrlPart(Normalize(*query.folder));
  Reading<std::string> body = co_await Send("GET", path);
  if (!body) co_return Answer::Failed(body.why);
  constexpr size_t Short = 32 << 10;
  // Bodies from 32768 bytes up are parsed through Workers, so that the caller isn't held up by
  // them; the lambda has its own copy of the text.
  Answer page = body->size() < Short
                    ? Record::Read<LibraryPage>(*body)
                    : co_await Workers::Run([text = *body] { return Record::Read<LibraryPage>(text); });
  if (!page) co_return page;
  if (!page->success) co_return Answer::Failed(page->error.empty() ? "The library did not answer." : page->error);
  // Hence a page can hold fewer items than its limit, even none, without being the last.
  std::erase_if(page->data, [](const LibraryItem& item) { return item.Internal(); });
  for (LibraryItem& item : page->data) Learn(item);
  co_return page;
}

std::string MediaLibrary::Absolute(std::string_view address) {
  ApiConnection* api = ApiConnection::Instance.Get();
  if (address.empty() || Text::Lower(address.substr(0, 4)) == "http" || !api) return std::string(address);
  // One slash in between, whatever the address has: "img/a.png" and "/img/a.png" give the same.
  // starts_with yields 0 or 1, the number of characters to skip.
  return Text::Trim(api->Domain, "/") + "/" + std::string(address.substr(address.starts_with('/')));
}

void MediaLibrary::Learn(const LibraryItem& item) {
  if (!item.image.empty()) (*FilePreview::known)(item.fichier, Absolute(item.image));
}

// ---- all of it

const std::vector<LibraryItem>& MediaLibrary::Index() { return Mine().index; }
bool MediaLibrary::IndexReady() { return Mine().ready; }
// Can be true along with IndexReady: when a later read fails, the earlier index stays in use.
bool MediaLibrary::IndexFailed() { return Mine().failed; }

void MediaLibrary::Refresh(bool force) {
  State& mine = Mine();
  if (mine.indexing || (mine.ready && !force) || !ApiConnection::Instance || !UserData::Instance) return;
  mine.indexing = true;
  mine.failed = false;
  // Emptied before the read starts, so that it collects just the changes which the pages may not
  // show yet.
  mine.meanwhile.clear();
  ReadIndex().Forget();
}

// The first page says how many there are; the others come a few at a time.
Task<> MediaLibrary::ReadIndex() {
  const int serial = Mine().serial;
  std::vector<LibraryItem> read;
  std::unordered_set<int> known;  // a file that is added meanwhile moves the others to later pages
  std::vector<Task<Reading<LibraryPage>>> coming;
  std::string problem;
  size_t next = 0;
  int asked = 0, pages = 1;
  while (problem.empty() && static_cast<int>(next) < pages) {
    // pages is 1 at first, so page 1 comes alone. If it says 10, pages 2 to 5 are asked at once,
    // then one more for each that is taken in, in order.
    while (asked < pages && static_cast<size_t>(asked) < next + PagesAtOnce) {
      coming.push_back(List({.page = ++asked, .limit = IndexPageSize}));
    }
    Reading<LibraryPage> page = co_await std::move(coming[next++]);
    if (Mine().serial != serial) co_return;
    if (!page) {
      problem = page.why.empty() ? "?" : page.why;
      break;
    }
    for (LibraryItem& item : page->data) {
      if (known.insert(item.id).second) read.push_back(std::move(item));
    }
    if (page->pagination && page->pagination->hasNext) {
      // Rounded up: with 100 to a page, 250 items make (250 + 99) / 100 = 3. next has moved on
      // already, so next + 1 grants one page more even where the total is missing or too low.
      const int said = (page->pagination->totalItems + IndexPageSize - 1) / IndexPageSize;
      pages = std::min(std::max({pages, said, static_cast<int>(next) + 1}), MostPages);
    }
  }
  State& mine = Mine();
  mine.indexing = false;
  mine.failed = !problem.empty();
  if (mine.failed) {
    Log::Warning(std::string(Name) + "Could not read the library: " + problem);
  } else {
    mine.index = std::move(read);
    mine.ready = true;
    // The pages may be older than changes made here during the read, so these are put on top.
    // indexing is false by now, so Put doesn't note them down again.
    for (auto& [id, item] : std::exchange(mine.meanwhile, {})) Put(id, std::move(item));
    mine.folders.Count(mine.index);
    // Needs the Count above, to see the new index. Folders that hold files are known from these,
    // and Keep puts them back on the list once they empty.
    mine.folders.DropFilled();
  }
  (*Changed)();
}

void MediaLibrary::Indexed(const LibraryItem& item) { Put(item.id, item); }
void MediaLibrary::Unindexed(int id) { Put(id, std::nullopt); }

// Puts one file into the index, or takes it out when there is no item. FileChanged comes first,
// while item is still whole and the index still old; its pointer is good just for that call.
void MediaLibrary::Put(int id, std::optional<LibraryItem> item) {
  State& mine = Mine();
  if (mine.indexing) mine.meanwhile[id] = item;
  (*FileChanged)(id, item ? &*item : nullptr);
  auto known = std::ranges::find(mine.index, id, &LibraryItem::id);
  std::string left;
  // Copied before the entry is overwritten or erased, as Keep needs the folder the file was in.
  if (known != mine.index.end()) left = known->folder;
  if (known == mine.index.end() && item)
    mine.index.insert(mine.index.begin(), std::move(*item));
  else if (item)
    *known = std::move(*item);
  else if (known != mine.index.end())
    mine.index.erase(known);
  mine.folders.Count(mine.index);
  Keep(left);
  (*Changed)();
}

// A folder stays when its last file leaves it, unless it is being taken apart.
void MediaLibrary::Keep(const std::string& folder) {
  State& mine = Mine();
  const std::string path = Normalize(folder);
  auto around = [&](const std::string& gone) { return Within(path, gone); };
  // While "Trips" is leaving, "Trips/2024" isn't kept either. A folder with files still within
  // needs no entry.
  if (path.empty() || std::ranges::any_of(mine.leaving, around) || mine.folders.CountWithin(path)) return;
  mine.folders.Add(path);
}

void MediaLibrary::Forget() {
  Mine().owner = "\n";  // nobody's: the next who asks begins afresh
  // Replaces the State at once, so the serial changes and a running ReadIndex or MoveFolder stops
  // at its next check.
  Mine();
}

// ---- one file

Task<Reading<LibraryItem>> MediaLibrary::Add(FileToSend file, std::string title, std::string folder, Sending sending,
                                             std::string picture) {
  using Answer = Reading<LibraryItem>;
  const Person who;
  const auto kind = Guess(file.name);
  const uint64_t size = file.Size();
  if (!size || size > MostBytes) co_return Answer::Failed(QueltLoc::Get(size ? "assets.tooLarge" : "assets.emptyFile"));
  if (kind == Kind::Model && picture.empty() && *FilePreview::photograph) {
    Task<std::string> photograph = (*FilePreview::photograph)(file.path);
    // A picture is welcome but not required: after PictureSeconds, or if photographing fails, the
    // model is sent without one.
    const double until = Clock::RealTime() + PictureSeconds;
    while (!photograph.Done() && Clock::RealTime() < until && !sending.cancel.Requested()) co_await NextFrame();
    if (photograph.Done() && !photograph.Failed()) picture = photograph.Result();
    if (who.Gone() || sending.cancel.Requested()) co_return Answer::Failed(CacheSystem::CancelledReason);
  }
  folder = Normalize(folder);
  Parts parts{{"Titre", Text::IsBlank(title) ? WithoutEnding(file.name) : Text::Trim(title), "", ""},
              {"Description", "", "", ""},
              {"Type", std::string(TypeFor(kind)), "", ""}};
  if (!folder.empty()) parts.push_back({"folder", folder, "", ""});
  parts.push_back({"file", "", file.name, Mime(kind, file.name), file.path});
  if (!picture.empty()) parts.push_back({"image", picture, "picture.png", "image/png"});
  Reading<std::string> body = co_await Send("POST", Path, std::move(parts), std::move(sending));
  if (!body) co_return Answer::Failed(body.why);
  Answer made = Record::Read<LibraryItem>(*body);
  if (!made) co_return made;
  // A refusal can be read as an item too, with its id left at 0.
  if (made->id < 1) co_return Answer::Failed(Refusal(*body));
  if (CacheSystem* cache = CacheSystem::Instance.Get()) cache->KeepCopy(made->fichier, file.path).Forget();
  if (!picture.empty()) (*FilePreview::store)(made->fichier, picture);
  Learn(*made);
  Indexed(*made);
  co_return made;
}

// Sends what is to change alone: somebody may have changed the rest meanwhile.
Task<Reading<LibraryItem>> MediaLibrary::Update(LibraryItem item, Change change, Sending sending) {
  using Answer = Reading<LibraryItem>;
  if (item.id < 1 || item.Internal()) co_return Answer::Failed("nothing to change");
  LibraryItem changed = item;
  Parts parts;
  if (change.title) {
    // A blank title falls back to the old one, or to the file's name where there was none.
    changed.titre = Text::IsBlank(*change.title) ? item.Name() : Text::Trim(*change.title);
    parts.push_back({"Titre", changed.titre, "", ""});
  }
  if (change.description) {
    changed.description = *change.description;
    parts.push_back({"Description", changed.description, "", ""});
  }
  if (change.folder) {
    // Empty takes the file out of its folder; the part is sent nonetheless, unlike in Add.
    changed.folder = Normalize(*change.folder);
    parts.push_back({"folder", changed.folder, "", ""});
  }
  if (change.file) {
    const uint64_t size = change.file->Size();
    if (!size || size > MostBytes)
      co_return Answer::Failed(QueltLoc::Get(size ? "assets.tooLarge" : "assets.emptyFile"));
    const auto guessed = Guess(change.file->name);
    parts.push_back({"file", "", change.file->name,
                     Mime(guessed == Kind::Other ? item.Kind() : guessed, change.file->name), change.file->path});
  }
  if (parts.empty()) co_return item;
  Reading<std::string> body = co_await Send("PUT", Route(item), std::move(parts), std::move(sending));
  if (!body) co_return Answer::Failed(body.why);
  if (const std::string why = Objection(*body); !why.empty()) co_return Answer::Failed(why);
  // Most backends say how the file is now. The others are asked when it can't be known: its address may have changed.
  if (Answer now = Record::Read<LibraryItem>(*body); now && now->id == item.id) {
    changed = *now;
  } else if (change.file) {
    // Looked up by title among the first 50. Where it isn't found, the address stays the old one
    // and no copy goes to the cache.
    Reading<LibraryPage> page =
        co_await List({.page = 1, .limit = 50, .query = changed.titre, .folder = changed.folder});
    if (page) {
      auto found = std::ranges::find(page->data, item.id, &LibraryItem::id);
      if (found != page->data.end()) changed = *found;
    }
  }
  CacheSystem* cache = CacheSystem::Instance.Get();
  if (change.file && cache && changed.fichier != item.fichier) {
    cache->KeepCopy(changed.fichier, change.file->path).Forget();
  }
  Indexed(changed);
  co_return changed;
}

Task<Reading<bool>> MediaLibrary::Delete(LibraryItem item) {
  using Answer = Reading<bool>;
  if (item.id < 1 || item.Internal()) co_return Answer::Failed("nothing to delete");
  Reading<std::string> body = co_await Send("DELETE", Route(item));
  if (!body) co_return Answer::Failed(body.why);
  if (const std::string why = Objection(*body); !why.empty()) co_return Answer::Failed(why);
  // Not before the backend has agreed, so a failed deletion leaves the index as it was.
  Unindexed(item.id);
  co_return true;
}

// A model that got its picture here, after it was sent without one.
void MediaLibrary::PictureMade(const std::string& link, const std::string& path) {
  State& mine = Mine();
  auto item = std::ranges::find(mine.index, link, &LibraryItem::fichier);
  if (link.empty() || item == mine.index.end() || item->Kind() != Kind::Model || !item->image.empty()) return;
  // Noted before sending, and a failure doesn't take it back: one try for each file while this
  // State lasts. SendPicture doesn't put the image into the index, so the check above wouldn't
  // stop a second.
  if (mine.pictureSent.insert(item->id).second) SendPicture(*item, path).Forget();
}

Task<> MediaLibrary::SendPicture(LibraryItem item, std::string path) {
  Parts parts{{"image", "", "picture.png", "image/png", std::move(path)}};
  Reading<std::string> body = co_await Send("PUT", Route(item), std::move(parts));
  const std::string why = body ? Objection(*body) : body.why;
  if (!why.empty()) {
    Log::Warning(std::string(Name) + "picture not " + (body ? "kept" : "sent") + " for " + std::to_string(item.id) +
                 ": " + why);
  }
}

// ---- folders

std::vector<std::string> MediaLibrary::Folders() { return Mine().folders.All(); }
std::vector<std::string> MediaLibrary::Children(std::string_view parent) { return Mine().folders.Children(parent); }
bool MediaLibrary::Exists(std::string_view path) { return Mine().folders.Exists(path); }
int MediaLibrary::CountIn(std::string_view path) { return Mine().folders.CountIn(path); }
int MediaLibrary::CountWithin(std::string_view path) { return Mine().folders.CountWithin(path); }

int MediaLibrary::CountLoose(Kind kind) { return Mine().folders.CountLoose(kind); }

std::string MediaLibrary::MakeFolder(std::string_view parent, std::string_view name) {
  const std::string leaf = Normalize(name), path = Join(parent, name);
  // The name has to be a single level, so "a/b" and "a\b" are refused, as is "quelt" at the top. A
  // folder that exists already still gives its path.
  if (leaf.empty() || leaf.find('/') != std::string::npos || Reserved(path)) return "";
  Mine().folders.Add(path);
  (*Changed)();
  return path;
}

// Touches just the list of this device; a folder that files name stays in sight.
void MediaLibrary::ForgetFolder(std::string_view path) {
  Mine().folders.Remove(path);
  (*Changed)();
}

// Moves file by file, since a folder is just a text in each item. Without to, the files end up in
// no folder. Gives the number of failures, -1 when the State was replaced on the way, or NotRead
// when there is no index.
Task<int> MediaLibrary::MoveFolder(std::string from, std::optional<std::string> to, Action<int, int> progress) {
  from = Normalize(from);
  const int serial = Mine().serial;
  // Only then is it known what is in the folder.
  Refresh();
  while (Mine().serial == serial && !Mine().ready && Mine().indexing) co_await NextFrame();
  if (Mine().serial != serial) co_return -1;
  if (!Mine().ready) co_return NotRead;
  State& mine = Mine();
  // Ids rather than pointers, as each Update changes the index through Put.
  std::vector<int> files;
  for (const LibraryItem& item : mine.index) {
    if (!item.folder.empty() && Within(item.folder, from)) files.push_back(item.id);
  }
  // Before the files go, so that Keep doesn't put the emptying folders back on the list.
  mine.leaving.push_back(from);
  if (to)
    mine.folders.Rename(from, *to);
  else
    ForgetFolder(from);
  int done = 0, failures = 0;
  const int total = static_cast<int>(files.size());
  for (int id : files) {
    // As it is by now: somebody may have renamed or moved it.
    auto item = std::ranges::find(Mine().index, id, &LibraryItem::id);
    if (item != Mine().index.end() && Within(item->folder, from) && !item->folder.empty()) {
      Reading<LibraryItem> moved =
          co_await Update(*item, {.folder = to ? Moved(item->folder, from, *to) : std::string()});
      if (Mine().serial != serial) co_return -1;
      if (!moved) ++failures;
    }
    // Counts the skipped files as well, so done reaches total.
    progress(++done, total);
  }
  std::erase(Mine().leaving, from);
  Keep(Parent(from));  // it may have held nothing else
  (*Changed)();
  co_return failures;
}

}  // namespace Quelt::Library
