/*
 * Writes unsent pages to the device as JSON, in a folder for each account and scene, and sends
 * them later. Send removes a file once its page is saved, once the backend turns out to hold the
 * same work, or once SaveBeside has stored it as a second page. After any other outcome the file
 * stays for the next Send.
 */
#include "app/blocks/pages/LeftPages.h"

#include "app/backend/session/PersonMemory.h"
#include "app/blocks/pages/PageStore.h"
#include "base/Log.h"
#include "base/Random.h"
#include "base/Text.h"
#include "base/data/Files.h"

namespace {

std::string Folder(const std::string& who, const std::string& sceneId) {
  return Files::Data() + "/scripts/" + who + "/" + Text::Hex(sceneId);
}

std::string Place(const std::string& who, const UnifiedPageDocument& page) {
  return Folder(who, page.SceneId) + "/" + Text::Hex(page.PageId) + ".json";
}

// Only the answer to the last save may have been lost.
bool SameWork(UnifiedPageDocument a, const UnifiedPageDocument& b) {
  // These four fields can differ though the work is the same, so they are made equal before the
  // texts are compared.
  a.User = b.User;
  a.UpdatedAt = b.UpdatedAt;
  a.Version = b.Version;
  a.Seq = b.Seq;
  return Record::Write(a) == Record::Write(b);
}

}  // namespace

void LeftPages::Keep(const std::string& who, const UnifiedPageDocument& page) {
  Files::Write(Place(who, page), Record::Write(page));
}

void LeftPages::Forget(const std::string& who, const UnifiedPageDocument& page) {
  if (const std::string place = Place(who, page); Files::Exists(place)) Files::Remove(place);
}

// The scene id is taken by value because the coroutine still needs it after each wait.
Task<> LeftPages::Send(std::string sceneId) {
  const std::string folder = Folder(PersonMemory::Who(), sceneId);
  if (!Files::Exists(folder)) co_return;
  for (const std::string& name : Files::List(folder)) {
    const std::string place = folder + "/" + name;
    Reading<UnifiedPageDocument> page = UnifiedPageDocument::Read(Files::Read(place).value_or(""));
    if (!page) {
      Log::Warning("[LeftPages] Unreadable " + place + ": " + page.why);
      continue;
    }
    const auto saved = co_await IPageStore::Current().Save(sceneId, *page);
    bool kept = bool(saved);
    // Only a version conflict leads to a second page; other failures leave the file alone.
    if (!saved && ApiPageStore::IsVersionConflict(saved.why)) {
      const auto theirs = co_await IPageStore::Current().Load(sceneId, page->PageId);
      kept = theirs && (SameWork(*theirs, *page) || co_await SaveBeside(*page));
    }
    if (kept) Files::Remove(place);
  }
}

Task<bool> LeftPages::SaveBeside(UnifiedPageDocument page) {
  // Under a new id the copy no longer meets the page it conflicted with.
  page.PageId = Secure::Id();
  page.PageName += " (2)";
  page.AutoStart = false;
  page.Version = 0;
  const auto saved = co_await IPageStore::Current().Save(page.SceneId, page);
  if (!saved) Log::Warning("[LeftPages] A version of page '" + page.PageName + "' couldn't be kept: " + saved.why);
  co_return bool(saved);
}
