/*
 * Brings pictures from memory, disk, registered sources or the network to targets in the scene, or
 * to callers who only want the sprite. A request is set up by chained calls; start claims the
 * target, and Work looks in memory, then joins or begins the one Produce that runs for its key.
 * Produce waits for a free slot and lets Bring read and decode on workers. The shared State ties
 * this together: claims tell which request a target belongs to, and wanters tell whose claims
 * still stand behind a key.
 */
#include "app/files/pictures/Davinci.h"

#include "app/backend/client/Online.h"
#include "app/files/downloads/Link.h"
#include "app/files/pictures/MemoryOptimizer.h"
#include "app/interface/cover/QueltHitchRecorder.h"
#include "app/interface/screen/DeviceManager.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "base/data/Hash.h"
#include "engine/files/Photo.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"
#include "rooms/web/WebRequest.h"

// A picture in memory, ready to be shown.
struct Davinci::Entry {
  Own<Texture> texture;
  Own<Sprite> sprite;
  int64_t lastUsed = 0;

  // Made at the first call, so a picture worn only by meshes needs no sprite.
  Own<Sprite>& AsSprite() {
    if (!sprite) sprite = Make<Sprite>(texture);
    return sprite;
  }
  // Ends the picture for everyone who still shows it, whereas erasing an entry from memory only
  // lets go of it. Known and Work look at Ended for this reason.
  void Destroy() {
    if (sprite) sprite->End();
    texture->End();
  }
};

struct Davinci::State {
  std::map<uint32_t, int> claims;  // by target: which request it belongs to
  int claimTick = 0, active = 0;
  int64_t useTick = 0;
  // By memory key: the target and claim of each request that waits for it. An entry stays when its
  // claim is lost; Wanted sorts out which still hold.
  std::map<std::string, std::vector<std::pair<uint32_t, int>>> wanters;
  std::map<std::string, Shared> memory;
  // By memory key, so that requests for the same picture in the same size share one load.
  std::map<std::string, TaskSource<Shared>> inFlight;
  std::vector<std::pair<Own<Texture>, Own<Sprite>>> placeholders;
  struct Fading {
    float alpha;  // that it had before
    int claim;
  };
  std::map<uint32_t, Fading> fades;  // by target
};

namespace {

std::string Folder() { return Files::Data() + "/davinci/"; }

int MostAtOnce() { return DeviceManager::IsDesktop() ? 8 : 3; }

// What a worker brings back. Without an upload, the problem tells why decoding failed; with one,
// it can only tell why the copy wasn't written to disk. Missing means that there was no copy to
// read.
struct Made {
  std::shared_ptr<TextureUpload> upload;
  std::string problem;
  bool missing = false;
};

// Moves what it shows down to its lower edge.
void Stand(Pixels& pixels) {
  constexpr uint8_t Seen = 128;
  const auto isSeen = [&](int y) {
    for (int x = 0; x < pixels.width; ++x) {
      if (pixels.At(x, y)[3] >= Seen) return true;
    }
    return false;
  };
  int below = 0;
  while (below < pixels.height && !isSeen(below)) ++below;
  // Nothing to do when the lowest row already shows something, or when no row does.
  if (below == 0 || below == pixels.height) return;
  const auto free = static_cast<std::ptrdiff_t>(below) * pixels.width * 4;
  // The move returns the end of what it wrote, and the fill clears from there. At 2 by 4 pixels
  // with one empty row below, 24 bytes move down by 8 and the last 8 become zero. Moving forwards
  // is right for this overlap, as the goal lies before the source.
  std::fill(std::move(pixels.rgba.begin() + free, pixels.rgba.end(), pixels.rgba.begin()), pixels.rgba.end(), 0);
}

struct Wish {
  int thumbnail;
  bool stands;
  MemoryOptimizer::ImageRules rules;
};

// On a worker.
std::shared_ptr<Made> Read(const std::string& bytes, const Wish& wish) {
  auto made = std::make_shared<Made>();
  Pixels pixels;
  std::span<const uint8_t> file(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
  // An empty answer means that decoding worked.
  if (!Photo::Decode(file, pixels).empty()) {
    made->problem = "Failed to decode image data.";
    return made;
  }
  if (wish.stands) Stand(pixels);
  made->upload = wish.thumbnail > 0 ? MemoryOptimizer::Thumbnail(pixels, wish.thumbnail)
                                    : MemoryOptimizer::OptimizeImage(pixels, wish.rules);
  return made;
}

}  // namespace

Davinci::State& Davinci::All() {
  static PerRun<State> state;
  return state;
}

// ---- asking

void Davinci::Say(const std::string& line) const {
  if (enableLog) Log::Info("[Davinci] " + line);
}

Davinci& Davinci::load(std::string link) {
  url = std::move(link);
  Say("Url set : " + url);
  return *this;
}

Davinci& Davinci::Aim(RendererType type, Component& target, const char* name) {
  rendererType = type;
  target_ = target;
  Say("Target as " + std::string(name) + " set : " + target.node().name);
  return *this;
}

Davinci& Davinci::setCached(bool keep) {
  cached = keep;
  Say(std::string("Cache enabled : ") + (keep ? "true" : "false"));
  return *this;
}

Davinci& Davinci::setFadeTime(float seconds) {
  fadeTime = seconds;
  Say("Fading time set : " + Numbers::Plain(seconds));
  return *this;
}

Davinci& Davinci::setEnableLog(bool on) {
  enableLog = on;
  Say("Logging enabled : true");
  return *this;
}

// Names the file on disk as well as the keys in memory, so another way of hashing would leave the
// copies already kept unfound. The hex digits contain no underscore, which lets one mark the start
// of a suffix.
std::string Davinci::CreateMD5(std::string_view text) {
  std::string plain;
  for (char16_t unit : Text::ToUtf16(text)) plain += unit < 128 ? static_cast<char>(unit) : '?';
  return Text::Upper(Text::Hex(Hash::Md5(plain)));
}

void Davinci::start() {
  // Holds the request until start returns, even if an action lets go of the last other reference.
  Own<Davinci> keep(this);
  if (url.empty()) return Fail("Url has not been set. Use 'load' funtion to set image url.");
  std::string normal = Link::Normal(url);
  if (normal.empty()) return Fail("Url is not correct.");
  url = std::move(normal);
  if (!target_) return Fail("Target has not been set. Use 'into' function to set target component.");
  Say("Start Working.");
  // Comes before the placeholder and the actions, so that an older request for this target is
  // superseded from here on and can't paint over them.
  Claim();
  ApplyPlaceholder(loadingPlaceholder);
  onStartAction();
  uniqueHash = CreateMD5(url);
  // A thumbnail of 640 that stands gets the hash followed by "_t640_s". The file on disk goes by
  // the hash alone, so all sizes are made from one copy.
  memKey = thumbnail > 0 ? uniqueHash + "_t" + std::to_string(thumbnail) : uniqueHash;
  if (stands) memKey += "_s";
  Work().Forget();
}

// For callers without a target: there is no placeholder, fade or action, and a failure reaches
// them as an exception. It shares memory and running loads with the requests that have a target.
Task<Own<Sprite>> Davinci::Picture(std::string link) {
  Own<Davinci> one = get();
  one->url = Link::Normal(link);
  if (one->url.empty()) throw std::runtime_error("Url is not correct.");
  one->uniqueHash = one->memKey = CreateMD5(one->url);
  Shared entry = one->Known();
  if (!entry) {
    const auto [running, fresh] = All().inFlight.try_emplace(one->memKey);
    // Taken before Produce starts, since that removes the source from the map when it ends, and
    // the iterator with it.
    const Task<Shared> coming = running->second.task();
    if (fresh) All().wanters.erase(one->memKey);
    All().claims.try_emplace(0, 0);  // no target: nobody takes the wish back
    All().wanters[one->memKey].emplace_back(0, 0);
    if (fresh) Produce(one).Forget();
    entry = co_await coming;
  }
  co_return entry->AsSprite();
}

void Davinci::Keep(std::string_view link, std::string file) {
  const std::string normal = Link::Normal(link);
  if (normal.empty() || file.empty()) return;
  const std::string key = CreateMD5(normal);
  // Forgets the old picture in every size but doesn't end it, so it stays where it is shown. The
  // next request then reads the new bytes from disk. The parameter `file` holds those bytes, not a
  // path.
  std::erase_if(All().memory, [&](const auto& one) { return one.first == key || one.first.starts_with(key + "_"); });
  if (!Files::Write(Folder() + key, file))
    Log::Warning("[Davinci] Could not keep " + normal + " on this device: " + Files::WhyNot());
}

namespace {

PerRun<std::vector<std::pair<std::string, Davinci::Source>>> sources;

Davinci::Source SourceOf(std::string_view link) {
  // The first beginning that fits wins, so the order of the calls to Serve counts where one
  // beginning contains another.
  const auto found = std::ranges::find_if(*sources, [&](const auto& one) { return link.starts_with(one.first); });
  return found == sources->end() ? nullptr : found->second;
}

}  // namespace

void Davinci::Serve(std::string beginning, Source source) { sources->emplace_back(std::move(beginning), source); }

// ---- whose picture a target shows

void Davinci::Claim() {
  // Claims go by node, so two components on the same node compete for one claim. Ticks start at 1,
  // which leaves 0 to the pictures without a target.
  claimKey = target_->node().id();
  All().claims[claimKey] = myClaim = ++All().claimTick;
}

bool Davinci::Superseded() const {
  if (!claimKey) return false;
  auto found = All().claims.find(claimKey);
  // A missing claim counts as lost too: release takes it away, and so does Finish.
  return found == All().claims.end() || found->second != myClaim;
}

bool Davinci::Wanted(const std::string& key) {
  auto wanters = All().wanters.find(key);
  // A key without a list counts as wanted. With one, a single valid claim is enough: if target 7
  // went from claim 3 to claim 5, the entry (7, 3) no longer counts, but (7, 5) does.
  if (wanters == All().wanters.end()) return true;
  return std::any_of(wanters->second.begin(), wanters->second.end(), [](const auto& wanter) {
    auto claim = All().claims.find(wanter.first);
    return claim != All().claims.end() && claim->second == wanter.second;
  });
}

// Requests for this node become superseded by this. A load still waiting for its slot is cancelled
// if no one else wants it; one already under way runs on.
void Davinci::release(const Node& target) { All().claims.erase(target.id()); }

// ---- bringing it

Davinci::Shared Davinci::Known() const {
  auto found = All().memory.find(memKey);
  if (found == All().memory.end()) return nullptr;
  // Someone may have ended the texture while the entry was still here; it is dropped, so that the
  // caller loads it anew.
  if (found->second->texture->Ended()) {
    All().memory.erase(found);
    return nullptr;
  }
  found->second->lastUsed = ++All().useTick;
  return found->second;
}

Task<> Davinci::Work() {
  Shared entry = Known();
  if (!entry) {
    auto [running, fresh] = All().inFlight.try_emplace(memKey);
    Task<Shared> coming = running->second.task();
    if (fresh) All().wanters.erase(memKey);
    All().wanters[memKey].emplace_back(claimKey, myClaim);
    if (fresh) Produce(Own<Davinci>(this)).Forget();
    while (!coming.Done() && target_) co_await NextFrame();
    // The wait above looks in every frame instead of awaiting the task, so it also notices when
    // the target goes. Only this request ends then; Produce carries on.
    if (!target_) {
      Finish();
      co_return;
    }
    std::string problem;
    try {
      entry = coming.Result();
    } catch (const std::exception& error) {
      problem = error.what();
    }
    if (!entry && !Superseded()) Fail(problem);
    if (!entry) co_return;
  }
  if (Superseded()) co_return;
  onDownloadedAction();
  progress = 100;
  onDownloadProgressChange(100);
  // Asked again because the actions just called may have destroyed the target, started another
  // request for it or cleared the cache.
  bool shown = target_ && !Superseded() && !entry->texture->Ended();
  if (shown) {
    Assign(*entry);
    entry->lastUsed = ++All().useTick;
    if (fadeTime > 0) co_await Fade();
    if (!target_) {
      Finish();
      co_return;
    }
  }
  OnLoadedAction();
  success = true;
  Say("Image has been loaded.");
  Finish();
}

// Waits until it is its turn, and stops when nobody wants the picture any more.
Task<Davinci::Shared> Davinci::Produce(Own<Davinci> first) {
  const std::string key = first->memKey;
  Shared entry;
  std::exception_ptr problem;
  // Counts a load for as long as it lives, so the slot is given back even when Bring throws.
  struct Slot {
    Slot() { ++All().active; }
    ~Slot() { --All().active; }
  };
  try {
    while (All().active >= MostAtOnce() && Wanted(key)) co_await NextFrame();
    // The wait above also ends when the last claim is gone; then nothing is loaded and no slot is
    // taken.
    if (!Wanted(key)) throw Cancelled();
    Slot slot;
    entry = co_await Bring(first, true);
  } catch (...) {
    problem = std::current_exception();
  }
  // Taken out of the map before it is completed: whoever wakes up and asks for the same key again
  // starts a new load instead of meeting this finished one.
  TaskSource<Shared> done = std::move(All().inFlight.at(key));
  All().inFlight.erase(key);
  All().wanters.erase(key);
  if (entry)
    done.Complete(entry);
  else
    done.Fail(problem);
  if (!entry) try {
      done.task().Result();
    } catch (...) {}  // those who wait say it; if none does, nobody minds
  co_return entry;
}

Task<Davinci::Shared> Davinci::Bring(Own<Davinci> first, bool fromDisk) {
  const std::string file = Folder() + first->uniqueHash, link = first->url;
  // Copied out of the request, so that the work on other threads never touches the request itself.
  const Wish wish{first->thumbnail, first->stands, MemoryOptimizer::Images()};
  std::shared_ptr<Made> made;
  // Pictures from a registered source neither come from the disk nor are written to it, so they
  // are asked for again once memory has let go of them.
  if (const Source source = SourceOf(link)) {
    std::string bytes = co_await source(link);
    if (bytes.empty()) throw std::runtime_error("there is no such picture yet");
    made = co_await Workers::Run([wish, bytes = std::move(bytes)] { return Read(bytes, wish); });
    if (!made->upload) throw std::runtime_error(made->problem);
  } else if (fromDisk) {
    made = co_await Workers::Run([file, wish] {
      // Tells a copy that was never there, which is normal, from one that can't be decoded, which
      // is logged and removed below.
      if (!Files::Exists(file)) {
        auto none = std::make_shared<Made>();
        none->missing = true;
        return none;
      }
      return Read(Files::Read(file).value_or(""), wish);
    });
    if (!made->missing && !made->upload) {
      Log::Warning("[Davinci] The copy of " + link + " on this device is unreadable (" + made->problem +
                   "); fetching it again.");
      Files::Remove(file);
    }
  }
  // Gets here without a result when the disk wasn't asked, and without an upload when its copy was
  // missing or unreadable.
  if (!made || !made->upload) {
    auto request = Make<WebRequest>("GET", link);
    request->timeout = NetworkTimeoutSeconds;
    Task<> answer = request->Send(Online::Way());
    bool reports = first->onDownloadProgressChange || first->enableLog;
    // Looks in every frame only if someone follows the progress; otherwise the await below does
    // all the waiting. Without a known length nothing is reported, which also avoids a division by
    // zero.
    while (reports && !answer.Done()) {
      if (uint64_t all = request->Expected())
        first->Report(static_cast<float>(request->Received()) / static_cast<float>(all));
      co_await NextFrame();
    }
    co_await answer;
    if (request->result != WebRequest::Result::Success) throw std::runtime_error(request->error);
    made = co_await Workers::Run([file, wish, keep = first->cached, bytes = std::move(request->body)] {
      auto read = Read(bytes, wish);
      // Only bytes that could be decoded are kept, and as they arrived rather than shrunk, so
      // other sizes can be made from them later. A failed write doesn't spoil the picture.
      if (keep && read->upload && !Files::Write(file, bytes)) read->problem = Files::WhyNot();
      return read;
    });
    if (!made->upload) throw std::runtime_error(made->problem);
    if (!made->problem.empty()) Log::Warning("[Davinci] Could not keep " + link + " on this device: " + made->problem);
  }
  QueltHitchRecorder::Mark(first->thumbnail > 0 ? "picture: list thumbnail" : "picture: full size");
  // Memory may have changed during the awaits above. An entry found now is used, so that there
  // aren't two textures for one key.
  if (Shared known = first->Known()) co_return known;
  auto entry = std::make_shared<Entry>();
  entry->texture = made->upload->Finish();
  entry->texture->name = "Davinci_" + first->uniqueHash;
  // With the newest tick, the entry is the last that Trim would choose.
  entry->lastUsed = ++All().useTick;
  All().memory[first->memKey] = entry;
  Trim();
  co_return entry;
}

// Pictures forgotten here stay where they are shown.
void Davinci::Trim() {
  auto& memory = All().memory;
  int64_t bytes = 0;
  for (const auto& [key, entry] : memory) bytes += static_cast<int64_t>(entry->texture->Bytes());
  // The last entry stays even if it alone is over the limit. Were that 100 MB, with entries of 60,
  // 30 and 40 from the oldest on, the 130 would fall to 70 by dropping the first.
  while (bytes > MaxMemoryCacheBytes && memory.size() > 1) {
    auto oldest = std::min_element(memory.begin(), memory.end(), [](const auto& a, const auto& b) {
      return a.second->lastUsed < b.second->lastUsed;
    });
    bytes -= static_cast<int64_t>(oldest->second->texture->Bytes());
    memory.erase(oldest);
  }
}

void Davinci::Report(float share) {
  if (Superseded()) return;  // others still wait for it
  // Cut off, not rounded: a share of 0.427 gives 42.
  progress = static_cast<int>(Clamp01(share) * 100);
  onDownloadProgressChange(progress);
  Say("Downloading progress : " + std::to_string(progress) + "%");
}

// ---- showing it

void Davinci::Assign(Entry& entry) {
  if (auto* image = dynamic_cast<Image*>(target_.Get())) image->SetSprite(entry.AsSprite());
  if (auto* sprite = dynamic_cast<SpriteRenderer*>(target_.Get())) sprite->SetSprite(entry.AsSprite());
  auto* mesh = dynamic_cast<MeshRenderer*>(target_.Get());
  if (!mesh || !mesh->material()) return;
  Own<Material> own = mesh->material()->Copy();  // others may wear the same
  own->SetPicture(entry.texture);
  mesh->SetMaterial(own);
}

// For a mesh, Fade has to make sure beforehand that there is a material with a "_Color".
void Davinci::SetAlpha(float alpha) {
  auto with = [alpha](Color color) {
    color.a = alpha;
    return color;
  };
  if (auto* image = dynamic_cast<Image*>(target_.Get())) image->SetColor(with(image->color()));
  if (auto* sprite = dynamic_cast<SpriteRenderer*>(target_.Get())) sprite->SetColor(with(sprite->color()));
  if (auto* mesh = dynamic_cast<MeshRenderer*>(target_.Get()))
    mesh->material()->Set("_Color", with(mesh->material()->GetColor("_Color")));
}

Task<> Davinci::Fade() {
  float alpha = 1;
  if (auto* image = dynamic_cast<Image*>(target_.Get())) alpha = image->color().a;
  if (auto* sprite = dynamic_cast<SpriteRenderer*>(target_.Get())) alpha = sprite->color().a;
  if (auto* mesh = dynamic_cast<MeshRenderer*>(target_.Get())) {
    if (!mesh->material() || !mesh->material()->Has("_Color")) co_return;
    alpha = mesh->material()->GetColor("_Color").a;
  }
  // If an earlier picture still fades in, this one goes on to the same end.
  auto& fades = All().fades;
  // An entry already there keeps its alpha. If an earlier picture was on its way to 0.8 and has
  // reached 0.3, this one still ends at 0.8, not at the 0.3 just read from the target.
  State::Fading& fade = fades.try_emplace(claimKey, State::Fading{alpha, myClaim}).first->second;
  fade.claim = myClaim;
  alpha = fade.alpha;
  SetAlpha(0);
  for (float elapsed = 0; elapsed < fadeTime && target_;) {
    co_await NextFrame();
    // Looked up anew after each frame, because another fade may have erased the entry or taken it
    // over. Whoever finds a foreign claim stops and leaves the entry to its new owner.
    if (auto own = fades.find(claimKey); own == fades.end() || own->second.claim != myClaim) co_return;
    elapsed += Clock::Delta();
    // With an end of 0.8 and a fade of 0.5 seconds, the alpha is 0.4 after 0.25 seconds.
    if (target_) SetAlpha(alpha * Clamp01(elapsed / fadeTime));
  }
  fades.erase(claimKey);
}

void Davinci::ApplyPlaceholder(const Own<Texture>& picture) {
  if (!picture || !target_) return;
  auto& made = All().placeholders;
  // Sprites are shared by texture; those that ended are removed first, so that none of them is
  // found and shown again.
  std::erase_if(made, [](const auto& one) { return one.first->Ended() || one.second->Ended(); });
  auto known = std::find_if(made.begin(), made.end(), [&](const auto& one) { return one.first == picture; });
  if (known == made.end()) known = made.insert(made.end(), {picture, Make<Sprite>(picture)});
  // Made only for Assign and never put into memory, so neither Trim nor ClearCache reaches
  // placeholders.
  Entry entry{picture, known->second};
  Assign(entry);
}

void Davinci::Finish() {
  Say("Operation has been finished.");
  // All pictures without a target share the claim 0.
  auto claim = claimKey ? All().claims.find(claimKey) : All().claims.end();
  // Takes back only its own claim; one that a newer request has set on the same target stays.
  if (claim != All().claims.end() && claim->second == myClaim) All().claims.erase(claim);
  onEndAction();
}

void Davinci::Fail(const std::string& reason) {
  success = false;
  if (enableLog) Log::Error("[Davinci] Error : " + reason);
  onErrorAction(reason);
  if (!Superseded()) ApplyPlaceholder(errorPlaceholder);  // it may have asked for another one at once
  Finish();
}

// ---- forgetting

namespace {
void Forgot(bool removed, const std::string& line) {
  if (!removed)
    Log::Error("[Davinci] Error while removing cached file: " + Files::WhyNot());
  else if (Davinci::ENABLE_GLOBAL_LOGS)
    Log::Info("[Davinci] " + line);
}
}  // namespace

void Davinci::ClearCache(std::string_view link) {
  // A link that can't be brought into normal form is hashed as it was given.
  std::string normal = Link::Normal(link), key = CreateMD5(normal.empty() ? link : normal);
  std::erase_if(All().memory, [&](const auto& one) {
    bool same = one.first == key || one.first.starts_with(key + "_");
    // Ended, not just forgotten: unlike after Keep, the picture also goes where it is shown. The
    // match on the key and an underscore covers every size.
    if (same) one.second->Destroy();
    return same;
  });
  Forgot(Files::Remove(Folder() + key), "Cached file has been cleared: " + std::string(link));
}

void Davinci::ClearAllCachedFiles() {
  // Each has to be ended before the map is cleared, since clearing alone would only drop the
  // references.
  for (auto& [key, entry] : All().memory) entry->Destroy();
  All().memory.clear();
  Forgot(Files::Remove(Folder()), "All Davinci cached files has been cleared.");
}
