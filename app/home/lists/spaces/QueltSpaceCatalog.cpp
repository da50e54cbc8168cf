/*
 * Keeps the list of active ready-made spaces, loaded once and shared by all who ask. Fetch answers
 * from memory or queues the caller, Ask makes the request, and Finish tells everyone who waits,
 * with an error text that is empty on success.
 */
#include "app/home/lists/spaces/QueltSpaceCatalog.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/UserData.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Text.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

using Quelt::UI::QueltLoc;

QueltSpaceCatalog& QueltSpaceCatalog::Instance() {
  // Made on first use, and made again if the earlier one is gone.
  if (!instance_.Get()) instance_ = Scenes::Kept().Add("QueltSpaceCatalog").Add<QueltSpaceCatalog>();
  return *instance_.Get();
}

void QueltSpaceCatalog::Fetch(bool force, Told told) {
  if (!told) return;
  // An earlier failure doesn't count as fetched, so the next call tries again even without force.
  if (hasFetched_ && lastError_.empty() && !fetching_ && !force) return told(spaces_, lastError_);
  waiting_.push_back(std::move(told));
  // Callers during a request share its answer, even those with force.
  if (fetching_) return;
  if (!ApiConnection::Instance.Get() || !UserData::Instance.Get()) return Finish(QueltLoc::Get("worlds.error.list"));
  lastError_.clear();
  fetching_ = true;
  spaces_.clear();
  Run(Ask());
}

Routine QueltSpaceCatalog::Ask() {
  auto answer = co_await QueltCreatorApi::Get<std::vector<QueltSpaceApiEntry>>("/queltSpaces");
  offline_ = !answer && ApiConnection::LooksOffline(answer.why);
  if (!answer) {
    Log::Error("[QueltSpaceCatalog] GET /queltSpaces failed: " + answer.why);
    Finish(QueltLoc::Get("worlds.error.list"));
    co_return;
  }
  for (const QueltSpaceApiEntry& entry : *answer) {
    if (entry.IsActive()) spaces_.push_back(Make<QueltSpaceScene>(entry));
  }
  Finish({});
}

void QueltSpaceCatalog::Finish(std::string error) {
  lastError_ = std::move(error);
  hasFetched_ = true;
  fetching_ = false;
  // Someone told may call Fetch, which clears lastError_ and adds to waiting_; hence the copy and
  // the emptied queue.
  std::string said = lastError_;  // those who are told may ask again
  for (const Told& told : std::exchange(waiting_, {})) told(spaces_, said);
}

QueltSpaceScene* QueltSpaceCatalog::Find(const List& spaces, std::string_view name) {
  std::string wanted = Text::Trim(name);
  if (wanted.empty()) return nullptr;
  for (const auto& space : spaces) {
    if (Text::EqualIgnoringCase(Text::Trim(space->queltSceneName), wanted)) return space.Get();
  }
  return nullptr;
}

QueltSpaceScene* QueltSpaceCatalog::FindByScene(const List& spaces, int sceneId) {
  for (const auto& space : spaces) {
    // Ids below 1 match nothing, even an entry that holds the same number.
    if (sceneId >= 1 && space->sceneId == sceneId) return space.Get();
  }
  return nullptr;
}

std::string QueltSpaceCatalog::DescribePlatforms(const QueltSpaceScene* space) {
  if (!space) return QueltLoc::Get("spaces.noPlatform");
  if (space->isPC && space->isMobile && space->isQuest && space->isRift) return QueltLoc::Get("spaces.allPlatforms");
  std::vector<std::string> words;
  if (space->isPC) words.push_back(QueltLoc::Get("spaces.platform.pc"));
  if (space->isMobile) words.push_back(QueltLoc::Get("spaces.platform.mobile"));
  if (QueltSpacePlatform::SupportsAnyHeadset(space)) words.push_back(QueltLoc::Get("spaces.platform.vr"));
  if (words.empty()) return QueltLoc::Get("spaces.noPlatform");
  // Only the first word keeps its capitals: "Mobile", "Headset" become "Mobile, headset". Skipping
  // one word needs a list that isn't empty, which the return above ensures.
  for (std::string& later : std::span(words).subspan(1)) later = Text::Lower(later);
  return Text::Join(words, ", ");
}
