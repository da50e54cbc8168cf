/*
 * Asks other people in the room for a page as they have it now and puts their answer together, or
 * gives out this device's own copy. A request goes out as one JSON text; the answer comes back as
 * numbered pieces under a transfer id and is gathered in requests_ by page id. The waiting task
 * ends with the first whole and readable page, or with nothing from OnFrame when no piece has come
 * for Patience seconds.
 */
#include "app/blocks/pages/PageSnapshots.h"

#include "app/blocks/pages/PageLockManager.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/PageStateLoader.h"
#include "app/blocks/pages/PageSubscriptionRegistry.h"
#include "app/network/Multiplayer.h"
#include "base/Random.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace {
constexpr size_t SnapshotMaxChars = 8 << 20;
constexpr double Patience = 5;  // seconds
}  // namespace

void PageSnapshots::OnCreate() {
  Instance = this;
  Multiplayer::Client().Happened.Listen(this, &PageSnapshots::OnEvent);
}

// The person who edits the page has its newest state; else those who have it open.
Task<PageSnapshots::Page> PageSnapshots::RequestLiveSnapshot(std::string pageId) {
  RoomClient& client = Multiplayer::Client();
  const PageLockManager::LockInfo* holder = PageLockManager::Instance->GetLockHolder(pageId);
  std::vector<int32_t> asked = PageSubscriptionRegistry::GetTargetActors(pageId);
  if (holder && holder->ActorNumber > 0) asked = {holder->ActorNumber};
  std::erase(asked, client.me().actor);
  if (!client.room() || asked.empty()) co_return std::nullopt;
  Request& request = requests_[pageId];
  request.asked = asked;
  request.until = Clock::RealTime() + Patience;
  client.RaiseTo(asked, EditEvents::EvSnapshotRequest,
                 Record::Write(SnapshotRequestPayload{pageId, client.me().actor}));
  co_return co_await request.page.task();
}

void PageSnapshots::OnFrame() {
  // Completed only after the erasing, because whoever waits may go on at once and ask again, which
  // would change requests_ during the walk.
  std::vector<TaskSource<Page>> over;
  std::erase_if(requests_, [&](auto& request) {
    if (Clock::RealTime() < request.second.until) return false;
    over.push_back(std::move(request.second.page));
    return true;
  });
  for (TaskSource<Page>& page : over) page.Complete(std::nullopt);
}

void PageSnapshots::OnEvent(const RoomEvent& event) {
  const std::string* text = event.content.As<std::string>();
  const RoomList* list = event.content.As<RoomList>();
  if (event.code == EditEvents::EvSnapshotRequest && text) Answer(*text, event.sender);
  if (event.code == EditEvents::EvSnapshotResponse && list) TakePiece(*list, event.sender);
}

void PageSnapshots::Answer(const std::string& json, int32_t actor) {
  auto wish = Record::Read<SnapshotRequestPayload>(json);
  PageManager* pages = PageManager::Instance.Get();
  if (!wish || !pages || !pages->GetPage(wish->PageId) || actor == Multiplayer::Client().me().actor) return;
  // A copy about to be replaced isn't handed on; the asker hears nothing from here and falls back
  // on its time limit.
  if (PageStateLoader::Instance->IsLoading(wish->PageId)) return;
  const std::string page = Record::Write(*pages->Document(wish->PageId));
  if (page.size() > SnapshotMaxChars)
    return Log::Warning("[PageSnapshots] Page '" + wish->PageId + "' is too large to hand to somebody.");
  std::vector<std::string> pieces;
  // Removes exactly as much as was cut, so the pieces joined in order give the same text again,
  // however long Cut makes each.
  for (std::string_view rest = page; !rest.empty(); rest.remove_prefix(pieces.back().size()))
    pieces.push_back(Text::Cut(rest.substr(0, 4 * EditEvents::SnapshotPiece), EditEvents::SnapshotPiece));
  const std::string transfer = Secure::HexId();
  for (size_t i = 0; i < pieces.size(); ++i) {
    Multiplayer::Client().RaiseTo(
        {actor}, EditEvents::EvSnapshotResponse,
        RoomList{wish->PageId, transfer, static_cast<int32_t>(i), static_cast<int32_t>(pieces.size()), pieces[i]});
  }
}

void PageSnapshots::TakePiece(const RoomList& piece, int32_t actor) {
  if (piece.size() != 5) return;
  const auto *pageId = piece[0].As<std::string>(), *transfer = piece[1].As<std::string>(),
             *text = piece[4].As<std::string>();
  const auto *index = piece[2].As<int32_t>(), *count = piece[3].As<int32_t>();
  auto found = pageId ? requests_.find(*pageId) : requests_.end();
  if (found == requests_.end() || !transfer || !text || !index || !count) return;
  Request& request = found->second;
  constexpr int32_t Most = SnapshotMaxChars / EditEvents::SnapshotPiece + 1;
  if (std::ranges::find(request.asked, actor) == request.asked.end()) return;
  if (*count < 1 || *count > Most || *index < 0 || *index >= *count) return;
  // No more transfers than people asked: with two asked, a third transfer id is ignored, so what
  // is kept stays bounded.
  if (!request.answers.contains(*transfer) && request.answers.size() >= request.asked.size()) return;
  Pieces& pieces = request.answers[*transfer];
  pieces.resize(static_cast<size_t>(*count));
  // Order doesn't matter: of three pieces, 2 and 0 may come first, and the page then waits for 1.
  // A repeated piece overwrites the earlier one.
  pieces[static_cast<size_t>(*index)] = *text;
  // Each accepted piece starts the time anew, so a long transfer fails only by a pause.
  request.until = Clock::RealTime() + Patience;
  if (std::ranges::any_of(pieces, [](const auto& each) { return !each; })) return;
  std::string whole;
  for (const auto& each : pieces) whole += *each;
  auto page = UnifiedPageDocument::Read(whole);
  // An unreadable text or another page leaves the request open for a second answer or the time
  // limit.
  if (!page || page->PageId != *pageId) return;
  // Taken out and erased before it is completed, since completing may resume a caller who asks for
  // the same page again.
  TaskSource<Page> asked = std::move(request.page);
  requests_.erase(found);
  asked.Complete(std::move(*page));
}
