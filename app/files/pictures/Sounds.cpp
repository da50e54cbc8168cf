/*
 * Loads a backend sound as a decoded clip together with the address it came from. getAudioFromLink
 * tries the copy the cache holds first and the link itself second, and FetchSound does the request
 * and the decoding for both. A null clip from FetchSound means failure, with the reason left in
 * the log.
 */
#include "app/backend/client/ApiConnection.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/files/downloads/Link.h"
#include "base/Log.h"
#include "base/Workers.h"
#include "base/data/Files.h"

// Sounds of the backend, from this device where they are kept.

namespace {

constexpr int FromDiskSeconds = 20, FromAfarSeconds = 180;

struct Decoded {
  SoundData data;
  std::string problem;
};

Decoded DecodeSound(const std::string& file) {
  Decoded decoded;
  decoded.problem = SoundData::Decode({reinterpret_cast<const uint8_t*>(file.data()), file.size()}, decoded.data);
  return decoded;
}

}  // namespace

Task<Own<SoundClip>> ApiConnection::FetchSound(std::string link, int seconds) {
  auto request = Make<WebRequest>("GET", ::Link::Normal(link));
  co_await SendWithTimeout(request, seconds);
  if (request->error.empty()) {
    Decoded sound = co_await Workers::Run([file = std::move(request->body)] { return DecodeSound(file); });
    if (sound.problem.empty()) co_return Make<SoundClip>(::Link::LastPart(link), std::move(sound.data));
    Log::Warning("[API_CONNECTION] Could not read the sound " + link + ": " + sound.problem);
  }
  // Indexed by the number of request->result, so the order here has to follow that enum.
  constexpr const char* Results[] = {"Running", "Success", "ConnectionError", "HttpError", "ProcessingError"};
  Log::Warning("[API_CONNECTION] Failed to load audio " + link + ": " + Results[static_cast<int>(request->result)] +
               " " + request->error);
  co_return nullptr;
}

Task<Reading<ApiConnection::Sound>> ApiConnection::getAudioFromLink(std::string link) {
  Ref<CacheSystem> files = CacheSystem::Instance.Get();
  if (std::string kept = files ? files->isFileExists(link) : ""; !kept.empty()) {
    kept = "file://" + kept;
    if (Own<SoundClip> clip = co_await FetchSound(kept, FromDiskSeconds))
      co_return Sound{std::move(clip), std::move(kept)};
    // files is tested again because the wait above may have outlived it.
    if (files) files->Forget(link);  // it is damaged
  }
  bool here = link.starts_with(Files::Data() + "/");
  link = here ? "file://" + link : Link(link);
  if (Own<SoundClip> clip = co_await FetchSound(link, here ? FromDiskSeconds : FromAfarSeconds))
    co_return Sound{std::move(clip), std::move(link)};
  co_return Reading<Sound>::Failed("Failed to load audio");
}
