#pragma once
#include <set>

#include "app/backend/records/Spaces.h"
#include "app/interface/widgets/lists/QueltListSources.h"
#include "base/Event.h"
#include "base/Task.h"

// The spaces that a person may enter, as the backend lists them: page by page, searched and sorted.
class SpacePages final : public Object {
 public:
  static constexpr int ServerPage = 24, EverythingLimit = 1000, MaxAttempts = 3;
  static constexpr float RetryWait = 1.5f, Rest = 10;  // seconds; after all attempts at a page have failed

  Event<bool> Came;                  // a page is here; true: the first
  Event<const std::string&> GaveUp;  // with what there is to say about it

  void Restart();     // from the first page
  void AskForMore();  // the next page, unless it is on its way or there is none
  void Search(const std::string& query) { query_ = query; }
  const std::string& query() const { return query_; }
  // False if they have to be asked for again, since not all are here.
  bool Order(Quelt::UI::ListOrder order);

  const std::vector<SimpleTP>& all() const { return records_; }
  const SimpleTP* Find(std::string_view id) const;
  int Total() const { return total_ < 0 ? static_cast<int>(records_.size()) : total_; }
  void ForgetTotal() { total_ = -1; }
  bool HasMore() const { return hasMore_; }
  bool fetching() const { return fetching_; }
  bool fetched() const { return fetched_; }
  bool failed() const { return failed_; }    // the last time
  bool offline() const { return offline_; }  // and that was why

 private:
  void Fetch(int page);
  Task<> Ask(int run, int page);
  void OnPage(int page, const TpListPage& reply);
  void Fail(const std::string& error);
  void Sort();

  std::vector<SimpleTP> records_;  // in the order of the list
  std::set<std::string, std::less<>> ids_;
  std::string query_;
  Quelt::UI::ListOrder order_ = Quelt::UI::ListOrder::Default;
  bool everything_ = false;  // all in one request, since only we can sort it
  bool fetching_ = false, fetched_ = false, hasMore_ = false, failed_ = false, offline_ = false;
  int attempts_ = 0, page_ = 0, total_ = -1, unlisted_ = 0;
  int run_ = 0;  // answers to earlier ones are dropped
  double restsUntil_ = 0;
};
