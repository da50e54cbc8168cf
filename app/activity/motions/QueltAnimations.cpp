/*
 * Turns a fixed table of built-in motions and the documents of the library into one kind of
 * shared, read-only entry that is looked up by id. Built-in entries are made once, while Read
 * makes a new entry from a document at each lookup, so an entry that somebody already holds
 * doesn't change with the document. Get answers from what is here, Resolve may wait for the
 * library, and LoadMotion brings an upload's recorded data from memory, then from the disk cache,
 * then from the network. The store and the loaded recordings are held per run.
 */
#include "app/activity/motions/QueltAnimations.h"

#include <deque>

#include "app/backend/client/Online.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/data/Files.h"
#include "content/motions/Gait.h"
#include "content/motions/Gesture.h"
#include "content/motions/Standing.h"

namespace Quelt::Creator {

using UI::QueltLoc;

namespace {

using Data = std::shared_ptr<const MotionData>;

// The fields are views. EntryOf copies them into strings, so a row made on the spot only has to
// live as long as that call.
struct Row {
  std::string_view category, id;
  std::string_view clip = {};  // where it has another name
};
// The order here is the order of BuiltIn, and so of the start of All. Documents name these ids in
// source.anim: if an id is changed, Get no longer finds it and Read gives null for a document that
// builds on it.
constexpr Row Catalogue[] = {{"standing", "idle_relaxed"},
                             {"standing", "hands_front"},
                             {"standing", "arms_crossed"},
                             {"standing", "hands_behind"},
                             {"standing", "hand_on_hip"},
                             {"standing", "listen"},
                             {"standing", "wait"},
                             {"walking", "walk_casual"},
                             {"walking", "walk_brisk"},
                             {"walking", "walk_proud"},
                             {"walking", "walk_happy"},
                             {"walking", "walk_tired"},
                             {"walking", "walk_careful"},
                             {"walking", "jog"},
                             {"walking", "run"},
                             {"talking", "talk_hands"},
                             {"talking", "talk_calm"},
                             {"gestures", "wave"},
                             {"gestures", "greet"},
                             {"gestures", "nod", "nod_yes"},
                             {"gestures", "shake_head", "shake_no"},
                             {"gestures", "point"},
                             {"gestures", "thumbs_up"},
                             {"gestures", "clap"},
                             {"gestures", "raise_hand"},
                             {"gestures", "think"},
                             {"gestures", "welcome"},
                             {"gestures", "come_here"},
                             {"gestures", "calm_down"},
                             {"gestures", "idea"},
                             {"gestures", "check_time"},
                             {"gestures", "scratch_head"},
                             {"gestures", "shake_hands"},
                             {"gestures", "comfort"},
                             {"gestures", "show_this"},
                             {"gestures", "thank_you"},
                             {"emotions", "cheer"},
                             {"emotions", "laugh"},
                             {"emotions", "sad"},
                             {"emotions", "cry"},
                             {"emotions", "angry"},
                             {"emotions", "angry_stand"},
                             {"emotions", "surprised"},
                             {"emotions", "afraid"},
                             {"emotions", "relieved"},
                             {"emotions", "embarrassed"},
                             {"emotions", "oh_no"},
                             {"emotions", "proud"},
                             {"work", "type"},
                             {"work", "write"},
                             {"work", "phone"},
                             {"work", "tablet"},
                             {"work", "lift_box"},
                             {"work", "carry"},
                             {"work", "put_down"},
                             {"work", "write_board"},
                             {"work", "hammer"},
                             {"sitting", "sit_listen"},
                             {"sitting", "sit_talk"},
                             {"sitting", "sit_think"}};

// Starts from an endless idle and corrects it by what the clip turns out to be. The lookups go by
// the clip and not by the id, so "shake_head" is looked for as "shake_no".
QueltAnimations::Entry EntryOf(const Row& row) {
  auto entry = std::make_shared<AnimEntry>();
  entry->id = row.id;
  entry->category = row.category;
  entry->clip = row.clip.empty() ? row.id : row.clip;
  entry->loop = true;
  entry->length = IdleSeconds;
  if (const Gesture* gesture = Gesture::Named(entry->clip)) {
    entry->loop = gesture->repeats;
    entry->length = gesture->length;
    entry->seated = gesture->seated;
  } else if (GaitStyle::Named(entry->clip)) {
    entry->inPlace = true;
    // One cycle in seconds: 1.25 cycles a second would give 0.8. The clip must be set before this,
    // as GaitPace reads it to tell jog and run from the slower ones.
    entry->length = 1 / Gait(entry->GaitPace(), 0.92f).cyclesPerSecond;
  }
  return entry;
}

constexpr size_t MostUnused = 12;  // recorded motions that are kept though nobody plays them
// The map of known ones only watches: a recording lives while somebody holds it or while it is
// among the latest. Downloads under way are in "coming", so that two who want the same link share
// one.
struct Recorded {
  std::map<std::string, std::weak_ptr<const MotionData>> known;  // by link
  std::map<std::string, Task<Data>> coming;
  std::deque<Data> latest;
};
PerRun<Recorded> recorded;
PerRun<Own<QueltAnimations::Store>> store;

// Null if the bytes can't be read as a motion, and then nothing is remembered. Fetch relies on
// that to tell a usable file from a broken one.
Data Remember(const std::string& link, std::string_view file) {
  std::optional<MotionData> read = MotionData::Read(file);
  if (!read) return nullptr;
  const Data data = std::make_shared<const MotionData>(*std::move(read));
  // Links whose recording has gone are cleared out whenever a new one arrives, so the map doesn't
  // grow with every link ever played.
  std::erase_if(recorded->known, [](const auto& one) { return one.second.expired(); });
  recorded->known[link] = data;
  recorded->latest.push_front(data);
  // This lets go of the one that was loaded longest ago. If somebody still plays it, it stays
  // alive and can still be found by its link.
  if (recorded->latest.size() > MostUnused) recorded->latest.pop_back();
  return data;
}

Task<Data> Fetch(std::string link) {
  CacheSystem* files = CacheSystem::Instance.Get();
  if (const std::string path = files ? files->isFileExists(link) : ""; !path.empty()) {
    const std::optional<std::string> kept = Files::Read(path);
    if (const Data data = kept ? Remember(link, *kept) : nullptr) co_return data;
    // Reached when the kept file can't be read or isn't a motion. It is forgotten before the
    // download, or the same broken file would be met again next time.
    files->Forget(link);
  }
  auto request = ::Make<WebRequest>("GET", link);
  co_await request->Send(Online::Way());
  if (!request->error.empty()) {
    Log::Warning("[QueltAnimations] Could not download a motion: " + request->error);
    co_return nullptr;
  }
  const Data data = Remember(link, request->body);
  // Kept only after it could be read as a motion, so a wrong answer from the server doesn't end up
  // in the cache.
  if (data && files) files->Keep(link, request->body);
  co_return data;
}

LibraryHeader Header(const MotionDef& motion) {
  return {.title = motion.name, .sub = motion.category, .thumb = motion.thumb};
}

void NameAsCopy(MotionDef& motion) {
  // Walks through a copy of the name, since Set changes the original during the loop.
  for (const auto& [language, name] : LocText(motion.name).ByLanguage)
    motion.name.Set(language, QueltLoc::GetIn(language, "motions.copyName", {name}));
}

}  // namespace

std::string AnimEntry::Name() const {
  if (!name.IsEmpty()) return name.Get();
  const std::string key = "motions.name." + id;
  return QueltLoc::Exists(key) ? QueltLoc::Get(key) : id;
}

float AnimEntry::PlayLength() const {
  // A segment of 3 seconds at speed 0.5, played twice, takes 3 / 0.5 * 2 = 12 seconds. A loop
  // counts as one round, and the floor of 0.05 prevents a division by zero.
  return Segment() / std::max(speed, 0.05f) * static_cast<float>(loop ? 1 : std::max(repeat, 1));
}

std::string_view QueltAnimations::Bare(std::string_view id) { return id.starts_with("anim:") ? id.substr(5) : id; }

const std::vector<QueltAnimations::Entry>& QueltAnimations::BuiltIn() {
  static const std::vector<Entry> entries = [] {
    std::vector<Entry> made;
    for (const Row& row : Catalogue) made.push_back(EntryOf(row));
    return made;
  }();
  return entries;
}

std::vector<QueltAnimations::Entry> QueltAnimations::All() {
  std::vector<Entry> all = BuiltIn();
  for (const MotionDef& motion : Library().Here()) {
    // A document that Read can't turn into an entry is left out here, so the result can be shorter
    // than the two lists together.
    if (Entry entry = Read(motion)) all.push_back(std::move(entry));
  }
  return all;
}

QueltAnimations::Entry QueltAnimations::Get(std::string_view id) {
  id = Bare(id);
  if (IsLibrary(id)) {
    std::string reference(id.substr(4));
    Store::Typed known = Library().Known(reference);
    // For "lib:a_7g@3" the reference is "a_7g@3". If that isn't known, the one known as "a_7g" is
    // taken, so the version can differ from the one that was asked for.
    if (const size_t at = reference.find('@'); !known && at != std::string::npos && at > 0)
      known = Library().Known(reference.substr(0, at));
    return known ? Read(*known) : nullptr;
  }
  const auto found = std::ranges::find_if(BuiltIn(), [id](const Entry& entry) { return entry->id == id; });
  return found == BuiltIn().end() ? nullptr : *found;
}

// Finds more than Get: it can wait for a document that isn't here yet, and it makes an entry for a
// gesture that the table lacks.
Task<QueltAnimations::Entry> QueltAnimations::Resolve(std::string id) {
  if (!IsLibrary(id)) {
    const Entry entry = Get(id);
    // Some that the program has are in no list.
    co_return entry || !Gesture::Named(Bare(id)) ? entry : EntryOf({"gestures", Bare(id)});
  }
  // "anim:lib:a_7g@v3" becomes "a_7g@v3" here, and "a_7g@3" by the next step.
  std::string reference(Bare(id).substr(4));
  // Versions are written with a "v" too.
  if (const size_t at = reference.find("@v"); at != std::string::npos) reference.erase(at + 1, 1);
  const Store::Typed document = co_await Library().Resolve(std::move(reference));
  co_return document ? Read(*document) : nullptr;
}

// Takes the values of the source first and lays the document's own settings over them. Null means
// that it can't be played: an upload without a link, an unknown base, a base from the library, or
// another kind of source.
QueltAnimations::Entry QueltAnimations::Read(const MotionDef& document) {
  AnimEntry entry;
  if (document.source.kind == MotionSource::Upload) {
    entry.motionUrl = document.source.motion.value_or("");
    if (entry.motionUrl.empty()) return nullptr;
    entry.length = document.source.length.value_or(0);
    entry.thumbUrl = document.thumb;
  } else if (document.source.kind == MotionSource::Platform) {
    const Entry base = Get(document.source.anim.value_or(""));
    if (!base || base->IsOfLibrary()) return nullptr;
    entry = *base;
  } else {
    return nullptr;
  }
  // The identity of the document replaces that of the base. The clip stays as it was, so the copy
  // still plays the same built-in motion.
  entry.id = "lib:" + document.id;
  entry.version = document.version;
  entry.name = document.name;
  if (!document.category.empty()) entry.category = document.category;
  // A recording has no Gesture to say whether it is seated, so its category decides. A copy of a
  // built-in motion keeps what its base says, even under another category.
  if (entry.IsMotion()) entry.seated = entry.category == "sitting";
  const MotionSettings& settings = document.settings;
  if (settings.trim.size() == 2) {
    entry.trimStart = settings.trim[0];
    entry.trimEnd = settings.trim[1];
  }
  // A speed of 5 becomes 2, and a missing one is 1. Where loop or inPlace is missing below, the
  // value from the source remains.
  entry.speed = std::clamp(settings.speed.value_or(1), 0.25f, 2.0f);
  entry.loop = settings.loop.value_or(entry.loop);
  entry.mirror = settings.mirror.value_or(false);
  entry.inPlace = settings.inPlace.value_or(entry.inPlace);
  if (entry.loop) entry.repeat = 1;
  return std::make_shared<const AnimEntry>(std::move(entry));
}

Task<Data> QueltAnimations::LoadMotion(Entry entry) {
  if (!entry || !entry->IsMotion()) co_return nullptr;
  if (entry->motion) co_return entry->motion;
  const std::string link = entry->motionUrl;
  if (const auto known = recorded->known.find(link); known != recorded->known.end()) {
    if (Data data = known->second.lock()) co_return data;
  }
  // An empty task means that nobody is fetching this link, so the first caller starts it and later
  // ones join in.
  Task<Data>& coming = recorded->coming[link];
  if (!coming) coming = Fetch(link);
  // Waits on a copy of the task, because the entry in the map is erased by whoever resumes first.
  Data data = co_await Task(coming);
  // Erased after a failure too, so the next call tries the download again.
  recorded->coming.erase(link);
  co_return data;
}

float QueltAnimations::SecondsOf(std::string_view id) {
  const Entry entry = Get(id);
  if (!entry || entry->length <= 0) return 2;
  // QueltMotion::Play compares the time that has passed with this number, so the 0 of a loop means
  // that it doesn't start loops.
  return entry->loop ? 0 : entry->PlayLength();
}

bool QueltAnimations::Sits(std::string_view id) {
  const Entry entry = Get(id);
  return entry && entry->seated;
}

std::vector<std::string> QueltAnimations::Poses() {
  std::vector<std::string> poses;
  for (const Entry& entry : All()) {
    if (entry->loop && (entry->category == "standing" || entry->category == "sitting"))
      poses.push_back(entry->IsOfLibrary() ? entry->id : "anim:" + entry->id);
  }
  return poses;
}

std::string QueltAnimations::NameOf(std::string_view id) {
  if (const Entry entry = Get(id)) return entry->Name();
  id = Bare(id);
  // In "lib:a_7g@3" the "@" is at 8, and 8 - 4 = 4 letters give "a_7g". Without a version the
  // search gives npos, and the huge count that is left takes everything to the end.
  return IsLibrary(id) ? Library().NameOf(std::string(id.substr(4, id.find('@', 5) - 4))) : std::string(id);
}

bool QueltAnimations::IsMine(const AnimEntry& entry) {
  return entry.IsOfLibrary() && Library().FindMine(std::string_view(entry.id).substr(4));
}

QueltAnimations::Store& QueltAnimations::Library() {
  // Made at the first use in each run, so callers needn't wait for Boot before they look something
  // up.
  if (!*store) *store = ::Make<Store>(MotionDef::Kind, &Header, &NameAsCopy);
  return **store;
}

void QueltAnimations::Boot() { Library().Listen(); }

}  // namespace Quelt::Creator
