/*
 * Passes a link between two starts of the program by a file in the data folder, while a lock on
 * another file decides who receives. GiveAway writes the link if another process holds the lock.
 * The holder calls Watch, which adds a component whose OnFrame polls with Take and submits what it
 * finds to DeepLinkRouter.
 */
#include "app/making/sharing/LinkHandoff.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cmath>
#include <filesystem>

#include "app/making/sharing/DeepLinkRouter.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "base/words/Dates.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace {

std::string Waiting() { return Files::Data() + "/deeplink.handoff"; }

bool claimed = false;  // by this process, until it ends

// The one program of a person that takes links. Answers whether that is this one.
bool Claim() {
  if (claimed) return true;
  std::error_code exists;
  std::filesystem::create_directories(Files::Data(), exists);
  const int lock = open((Files::Data() + "/instance.lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  // A lock file that cannot be opened counts as claimed, so the program still starts as the
  // receiver. On success the descriptor stays open, since closing it would give up the lock.
  claimed = lock < 0 || flock(lock, LOCK_EX | LOCK_NB) == 0;
  if (!claimed) close(lock);
  return claimed;
}

}  // namespace

bool LinkHandoff::GiveAway(const std::string& link) {
  if (Claim()) return false;
  return Files::Write(Waiting(), std::to_string(Dates::WholeSeconds(Dates::Now())) + "|" + link);
}

std::optional<std::string> LinkHandoff::Take() {
  if (!Files::Exists(Waiting())) return {};
  const std::optional<std::string> content = Files::Read(Waiting());
  if (!content) return {};
  // Removed before it is judged, so a stale link is not read again at the next look.
  Files::Remove(Waiting());
  const size_t bar = content->find('|');
  // Without a time in front, the whole content is the link and its age goes unchecked.
  if (bar == std::string::npos || bar == 0) return Text::Trim(*content);
  const std::optional<int64_t> written = Numbers::ParseLong(content->substr(0, bar));
  if (written && std::abs(Dates::Seconds(Dates::Now()) - static_cast<double>(*written)) > MaxAgeSeconds) {
    Log::Info("[LinkHandoff] Ignoring a stale link.");
    return {};
  }
  return Text::Trim(content->substr(bar + 1));
}

void LinkHandoff::Watch() {
  if (!Claim()) return;
  Files::Remove(Waiting());  // left over from a program that ended
  Scenes::Kept().Add("LinkHandoff").Add<LinkHandoff>();
}

void LinkHandoff::OnFrame() {
  if (Clock::RealTime() < nextLook_) return;
  nextLook_ = Clock::RealTime() + PollSeconds;
  if (const std::optional<std::string> link = Take(); link && !link->empty()) DeepLinkRouter::Submit(*link);
}
