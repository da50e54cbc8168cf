/*
 * Reads the list of spaces from the backend and keeps those that may be listed. Restart and
 * AskForMore go through Fetch to Ask, whose answer ends in OnPage and `Came`, or in Fail and
 * `GaveUp`. The run number ties an answer to the Restart it belongs to, so a late one changes
 * nothing.
 */
#include "app/home/lists/spaces/SpacePages.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/UserData.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Log.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using Quelt::UI::ListOrder, Quelt::UI::QueltLoc;

void SpacePages::Restart() {
  attempts_ = 0;
  failed_ = offline_ = false;
  ++run_;
  records_.clear();
  ids_.clear();
  page_ = 0;
  hasMore_ = false;
  everything_ = order_ != ListOrder::Default;
  Fetch(1);
}

void SpacePages::AskForMore() {
  // After a failure, scrolling on has to wait 10 seconds; Restart doesn't, as it calls Fetch
  // itself.
  if (hasMore_ && !fetching_ && Clock::RealTime() >= restsUntil_) Fetch(page_ + 1);
}

void SpacePages::Fetch(int page) {
  fetching_ = true;
  ++attempts_;
  Ask(run_, page).Forget();
}

Task<> SpacePages::Ask(int run, int page) {
  if (!UserData::Instance) {
    Fail("");
    co_return;
  }
  TpListQuery query{everything_ ? 1 : page, everything_ ? EverythingLimit : ServerPage, query_};
  auto reply = co_await QueltCreatorApi::Post<TpListPage>("/tps/list", query);
  if (Ended() || run != run_) co_return;
  if (reply) {
    OnPage(page, *reply);
    co_return;
  }
  Log::Error("[TPSLoader] " + reply.why);
  // The first two failures are followed by pauses of 1.5 and 3 seconds, the third gives up. A
  // reply that arrives but reports no success isn't retried: OnPage fails at once.
  if (attempts_ >= MaxAttempts) {
    offline_ = ApiConnection::LooksOffline(reply.why);
    Fail(QueltLoc::Get(offline_ ? "common.offline" : "browse.listFailed"));
    co_return;
  }
  co_await RealSeconds(static_cast<float>(attempts_) * RetryWait);
  if (!Ended() && run == run_) Fetch(page);
}

void SpacePages::OnPage(int page, const TpListPage& reply) {
  if (!reply.success) return Fail(reply.error);
  const bool first = page_ == 0;
  fetching_ = false;
  fetched_ = true;
  attempts_ = 0;
  if (first) unlisted_ = 0;
  for (const SimpleTP& space : reply.data.value_or(std::vector<SimpleTP>{})) {
    // Spaces without approved scenes get no record and are taken off the backend's total: 50 in
    // total and 3 of these so far give 47.
    if (space.ApprovedScenes == 0) {
      ++unlisted_;
    } else if (space.Etat != "0" && (space.Id.empty() || ids_.insert(space.Id).second)) {
      records_.push_back(space);
    }
  }
  page_ = reply.pagination ? reply.pagination->page : page;
  total_ = static_cast<int>(records_.size());
  hasMore_ = !everything_ && reply.pagination && reply.pagination->hasNext;
  if (everything_)
    Sort();
  else if (reply.pagination)
    total_ = std::max(total_, reply.pagination->totalItems - unlisted_);
  Came(first);
}

void SpacePages::Fail(const std::string& error) {
  fetching_ = false;
  failed_ = true;
  attempts_ = 0;
  restsUntil_ = Clock::RealTime() + Rest;
  GaveUp(error);
}

bool SpacePages::Order(ListOrder order) {
  order_ = order;
  // Sorting here needs the whole list and can't bring back the backend's own order, so Default has
  // to be asked for again.
  if (!everything_ || !fetched_ || fetching_ || order == ListOrder::Default) return false;
  Sort();
  return true;
}

void SpacePages::Sort() {
  if (order_ == ListOrder::Default) return;
  std::stable_sort(records_.begin(), records_.end(), [this](const SimpleTP& a, const SimpleTP& b) {
    const int order = Text::Order(a.Titre, b.Titre);
    return order_ == ListOrder::NameAscending ? order < 0 : order > 0;
  });
}

const SimpleTP* SpacePages::Find(std::string_view id) const {
  auto found = std::ranges::find(records_, id, &SimpleTP::Id);
  return found == records_.end() ? nullptr : &*found;
}
