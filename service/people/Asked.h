#pragma once
#include "service/routing/Routes.h"

// A question from one person to another: to be friends, or to come into a scene. It waits until it is answered,
// withdrawn or over. Both kinds have a table of their own with the same `Columns`, and each its own further ones. All
// devices of both people hear when it is made and how it ends.
struct Asked {
  std::string table, idPrefix, event;
  std::vector<std::string> names, columns = {};  // what else belongs to it, as clients call it and in SQL
  std::string join = {};
  int mostWaiting = 30;  // of one sender: nobody can flood the others

  static constexpr char Columns[] =
      "id TEXT PRIMARY KEY, sender INTEGER NOT NULL, recipient INTEGER NOT NULL, message TEXT NOT NULL,"
      " status TEXT NOT NULL DEFAULT 'pending',"
      " created TEXT NOT NULL DEFAULT (strftime('%Y-%m-%dT%H:%M:%SZ')), responded TEXT, expires TEXT NOT NULL";
  static constexpr char StillPending[] = "status = 'pending' AND expires > strftime('%Y-%m-%dT%H:%M:%SZ')";
  static constexpr size_t LongestMessage = 500;

  // Questions for which a condition holds, the newest first. ?1 and ?2 stand for the two values.
  Json Find(Database& database, const std::string& which, int64_t first, std::string_view second = {},
            int64_t limit = 100) const;
  Json Received(const Call& call, Database& database) const;  // what still waits for the person who calls
  // The person named by "to" or "toUserId". Throws if there is none, or if it is the sender.
  Person Recipient(Call& call, Database& database) const;
  std::string Message(const Call& call) const;
  // Throws while the sender has to wait: too many are open, or this person has just refused.
  void MayAsk(Database& database, int64_t sender, int64_t recipient) const;
  Json Made(Call& call, Database& database, const std::string& id) const;

  enum class Side { Sender, Recipient };
  Json Open(Call& call, Database& database, Side side) const;  // the one that is named; throws if it was answered
  Json Settle(Call& call, Database& database, Side side, const char* status) const;
  void TellBoth(Call& call, const std::string& event, const Json& one) const;
};

HttpResponse Social(Json answer);  // with the time of the service, since both sides compare dates
HttpResponse SocialData(Json data);
