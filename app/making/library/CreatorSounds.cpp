/*
 * Loads sounds by their link and keeps one task per link in `clips`, so that callers who ask for
 * the same link wait for the same request and share its clip.
 */
#include "app/making/library/CreatorSounds.h"

#include "app/backend/client/ApiConnection.h"

namespace Quelt::Creator {

namespace {

PerRun<std::map<std::string, Task<Own<SoundClip>>, std::less<>>> clips;

Task<Own<SoundClip>> Fetch(std::string link) {
  ApiConnection* api = ApiConnection::Instance.Get();
  if (!api) co_return nullptr;
  Reading<ApiConnection::Sound> sound = co_await api->getAudioFromLink(std::move(link));
  co_return sound ? sound->clip : nullptr;
}

}  // namespace

Task<Own<SoundClip>> CreatorSounds::Load(std::string link) {
  if (link.empty()) co_return nullptr;
  auto known = clips->find(link);
  // A task that finished without a clip counts as missing and is fetched again; one still running
  // is joined.
  const bool missing = known == clips->end() || (known->second.Done() && !known->second.Result());
  Task<Own<SoundClip>> coming = missing ? Fetch(link) : known->second;
  clips->insert_or_assign(std::move(link), coming);
  co_return co_await coming;
}

}  // namespace Quelt::Creator
