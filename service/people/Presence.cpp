/*
 * Compares who has a line with who counts as online, stores the differences and tells the friends
 * of those concerned. The constructor fills online_ from the table, which must exist by then, and
 * only afterwards starts Look on the loop, which repeats itself and has online_ to itself from
 * there.
 */
#include "service/people/Presence.h"

#include "base/Log.h"
#include "base/words/Dates.h"
#include "service/routing/Backend.h"

// The index holds only the rows of people online, which are what the constructor asks for.
void Presence::AddTables(Storage& storage) {
  constexpr const char* Tables[] = {
      R"(CREATE TABLE presence (person INTEGER PRIMARY KEY, online INTEGER NOT NULL, seen TEXT);
         CREATE INDEX presenceOnline ON presence (online) WHERE online;)"};
  storage.Keep("presence", Tables);
}

Presence::Presence(Backend& backend, People people) : backend_(backend), people_(std::move(people)) {
  const double until = NetLoop::Now() + AfterStart;
  backend_.storage.Read([&](Database& database) {
    Rows rows = database.Ask("SELECT person FROM presence WHERE online");
    while (rows.Next()) online_[rows.Number(0)] = until;
  });
  loop_.Do([this] { Look(); });
}

void Presence::Look() {
  // Set before the work, so that neither an early return nor a failed write ends the looking.
  loop_.After(Every, [this] { Look(); });
  const double now = NetLoop::Now();
  const std::unordered_set<int64_t> here = people_();
  std::vector<int64_t> came, went;
  for (int64_t person : here) {
    if (!online_.contains(person)) came.push_back(person);
  }
  for (auto& [person, until] : online_) {
    if (here.contains(person)) {
      // The later time wins, so the minute after a start isn't cut short. Normally, a line last
      // seen at second 100 lasts until 110, and the first look after that finds the person gone.
      until = std::max(until, now + Away);
    } else if (now > until) {
      went.push_back(person);
    }
  }
  if (came.empty() && went.empty()) return;
  try {
    Write(came, went);
  } catch (const DatabaseFailure& failure) {
    return Log::Warning(std::string("[Presence] Not written: ") + failure.what());  // the next look tries again
  }
  // Only after the write: had it failed, online_ would be unchanged and the next look would find
  // the same people again.
  for (int64_t person : came) online_[person] = now + Away;
  for (int64_t person : went) online_.erase(person);
}

void Presence::Write(const std::vector<int64_t>& came, const std::vector<int64_t>& went) {
  struct News {
    int64_t to, about;
    bool online;
  };
  std::vector<News> news;
  const std::string now = Dates::Utc(Dates::Now());
  backend_.storage.Write([&](Database& database) {
    // Starts empty each time the transaction's body runs, so a second run wouldn't tell anybody
    // twice.
    news.clear();
    auto note = [&](int64_t person, bool online) {
      database.Run("REPLACE INTO presence (person, online, seen) VALUES (?, ?, ?)", person, online, now);
      Rows friends = database.Ask("SELECT friend FROM friends WHERE person = ?", person);
      while (friends.Next()) news.push_back({friends.Number(0), person, online});
    };
    for (int64_t person : came) note(person, true);
    for (int64_t person : went) note(person, false);
  });
  // Told only once the write has returned; if it throws, nobody hears of a change that wasn't
  // stored.
  for (const News& one : news) {
    Json data{{"userId", one.about}};
    if (!one.online) data["lastSeenAt"] = now;
    backend_.tell(one.to, one.online ? "friend_online" : "friend_offline", data);
  }
}
