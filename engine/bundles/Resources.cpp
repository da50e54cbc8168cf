/*
 * Turns paths into shared objects, made by registered functions or decoded from files in the
 * assets folder. Find works at once on the calling thread, while Fetch has a worker read and
 * decode, and finishes the object after the wait. Both use one store that owns its objects by path
 * and type, so a second request gets the same one. Sweep empties that store of what nobody else
 * holds.
 */
#include "engine/bundles/Resources.h"

#include <filesystem>
#include <set>
#include <typeindex>

#include "base/PerRun.h"
#include "base/Workers.h"
#include "base/data/Assets.h"
#include "base/data/Files.h"

namespace {

struct Kind {
  std::type_index type;
  std::string ending;
  Resources::Read read;
};
using Place = std::pair<std::string, std::type_index>;

// A maker wins over a file of the same path. What is ready is owned here; what is coming holds the
// readings under way, for others to join.
struct Shelf {
  std::map<std::string, std::function<Own<Object>()>, std::less<>> makers;
  std::vector<Kind> kinds;
  std::map<Place, Own<Object>> ready;
  std::map<Place, Task<Own<Object>>> coming;
};
PerRun<Shelf> shelf;

constexpr std::string_view TextEndings[] = {".json", ".txt"};

// Keys can come from other players: none may lead out of the folder.
bool StaysInside(std::string_view path) {
  // The system ends a name at a zero byte, so the file opened would differ from the path checked
  // here.
  if (path.empty() || path.find('\0') != path.npos) return false;
  for (const auto& part : std::filesystem::path(path)) {
    // Whole parts are compared: "a/../b" and "/a" are refused, "a..b" is fine.
    if (part == ".." || part == "/") return false;
  }
  return true;
}

std::string FileOf(std::string_view path, std::string_view ending) {
  return Assets::Path(std::string(path).append(ending));
}

const Kind* KindOfFile(std::string_view path, const std::type_info& type) {
  if (!StaysInside(path)) return nullptr;
  for (const Kind& kind : shelf->kinds) {
    // Endings are tried in the order they were added: with .png before .jpg, a picture that exists
    // as both is read from the .png.
    if (kind.type == type && Files::Exists(FileOf(path, kind.ending))) return &kind;
  }
  return nullptr;
}

// On any thread.
Resources::Finish ReadFile(const std::string& path, const std::string& ending, Resources::Read read) {
  std::optional<std::string> bytes = Files::Read(FileOf(path, ending));
  if (!bytes) throw std::runtime_error("it can't be read");
  return read(path, std::move(*bytes));
}

}  // namespace

void Resources::Unusable(std::string_view path, const std::string& why) {
  Log::Error("[Resources] " + std::string(path) + " is unusable: " + why);
}

void Resources::Add(std::string path, std::function<Own<Object>()> make) {
  shelf->makers[std::move(path)] = std::move(make);
}

void Resources::AddKind(const std::type_info& type, std::string ending, Read read) {
  shelf->kinds.push_back({type, std::move(ending), read});
}

Own<Object> Resources::Find(std::string_view path, const std::type_info& type) {
  auto made = shelf->makers.find(path);
  // An object made in code has one place, whatever type it is asked for as; a file has one for
  // every type.
  Place place(path, made == shelf->makers.end() ? type : typeid(Object));
  if (auto ready = shelf->ready.find(place); ready != shelf->ready.end() && !ready->second->Ended())
    return ready->second;
  Own<Object> object;
  if (made != shelf->makers.end()) {
    object = made->second();
  } else if (const Kind* kind = KindOfFile(path, type)) {
    try {
      object = ReadFile(place.first, kind->ending, kind->read)();
    } catch (const std::exception& error) {
      // Nothing is stored after a failure, so the next request reads the file again.
      Unusable(path, error.what());
    }
  }
  if (object) shelf->ready[place] = object;
  return object;
}

Task<Own<Object>> Resources::Fetch(std::string path, const std::type_info* type) {
  Place place(path, *type);
  if (auto coming = shelf->coming.find(place); coming != shelf->coming.end()) {
    // This has to be a copy: the entry is erased before the wait ends, which would leave a
    // reference into the map dangling.
    Task<Own<Object>> shared = coming->second;  // two who ask for the same file share one reading of it
    co_return co_await shared;
  }
  // Makers are asked separately, as Find stores their objects under Object and not under the type
  // in this place.
  bool quick = shelf->ready.contains(place) || shelf->makers.contains(path);
  const Kind* kind = quick ? nullptr : KindOfFile(path, *type);
  if (!kind) co_return Find(path, *type);
  TaskSource<Own<Object>> source;
  // Entered before the wait, so that requests arriving during it find this reading.
  shelf->coming.emplace(place, source.task());
  Own<Object> object;
  try {
    // The worker gets copies of the ending and the reader, since the list of kinds can move in
    // memory when one is added meanwhile.
    Finish finish = co_await Workers::Run(
        [path, ending = kind->ending, read = kind->read] { return ReadFile(path, ending, read); });
    object = finish();
  } catch (const Cancelled&) {
    throw;
  } catch (const std::exception& error) {
    Unusable(path, error.what());
  }
  // The entry goes and the object is stored before the source completes, so whoever is woken by it
  // finds the shelf up to date. After a failure they get none.
  shelf->coming.erase(place);
  if (object) shelf->ready[place] = object;
  source.Complete(object);
  co_return object;
}

Task<Own<Object>> Resources::Open(std::string file, const std::type_info* type) {
  // The name is used as it stands, ending included. Nothing is stored, so a second call reads
  // anew, and exceptions reach the caller.
  for (const Kind& kind : shelf->kinds) {
    if (kind.type != *type || !file.ends_with(kind.ending)) continue;
    Finish finish = co_await Workers::Run([file, read = kind.read]() -> Finish {
      std::optional<std::string> bytes = Files::Read(file);
      if (!bytes) throw std::runtime_error("it can't be read");
      return read(file, std::move(*bytes));
    });
    co_return finish();
  }
  co_return nullptr;
}

std::optional<std::string> Resources::ReadText(std::string_view path) {
  if (!StaysInside(path)) return {};
  for (std::string_view ending : TextEndings) {
    if (auto text = Files::Read(FileOf(path, ending))) return text;
  }
  return {};
}

bool Resources::Has(std::string_view path) {
  if (shelf->makers.find(path) != shelf->makers.end()) return true;
  if (!StaysInside(path)) return false;
  auto exists = [&](std::string_view ending) { return Files::Exists(FileOf(path, ending)); };
  return std::any_of(shelf->kinds.begin(), shelf->kinds.end(), [&](const Kind& kind) { return exists(kind.ending); }) ||
         std::any_of(std::begin(TextEndings), std::end(TextEndings), exists);
}

std::vector<std::string> Resources::Paths(std::string_view folder) {
  // The set sorts, and merges "hand32.png" and "hand32.jpg" into one path.
  std::set<std::string> paths;
  std::string prefix = std::string(folder) + "/";
  if (StaysInside(folder)) {
    for (const std::string& name : Files::List(FileOf(folder, ""))) {
      size_t ending = name.rfind('.');
      // "a.b.png" becomes "a.b"; names without a dot, or with just a leading one, are left out.
      if (ending != name.npos && ending > 0) paths.insert(prefix + name.substr(0, ending));
    }
  }
  // The map is sorted, so paths with this prefix lie in a row, beginning at its lower bound.
  for (auto made = shelf->makers.lower_bound(prefix); made != shelf->makers.end() && made->first.starts_with(prefix);
       ++made) {
    // For the folder "A", "A/b" counts and "A/b/c" does not.
    if (made->first.find('/', prefix.size()) == std::string::npos) paths.insert(made->first);
  }
  return {paths.begin(), paths.end()};
}

void Resources::Sweep() {
  // The Refs have to be taken before the store is cleared: those still alive afterwards have
  // another owner, and are taken back.
  std::vector<std::pair<Place, Ref<Object>>> remembered(shelf->ready.begin(), shelf->ready.end());
  shelf->ready.clear();
  for (auto& [place, object] : remembered) {
    if (object) shelf->ready[place] = Own<Object>(object.Get());
  }
}
