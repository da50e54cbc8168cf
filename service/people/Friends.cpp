#include "service/people/Friends.h"

#include "base/Dates.h"
#include "base/Text.h"
#include "service/routing/Backend.h"

namespace {

constexpr const char* Tables[] = {
    R"(CREATE TABLE friends (  -- both ways
         person INTEGER NOT NULL, friend INTEGER NOT NULL, since TEXT NOT NULL DEFAULT (strftime('%Y-%m-%dT%H:%M:%SZ')),
         PRIMARY KEY (person, friend)) WITHOUT ROWID;)"};

HttpResponse ListFriends(Call& call, Database& database) {
  Json friends = Json::array();
  Rows rows = database.Ask(
      "SELECT id, first || ' ' || last, username, image, since FROM friends"
      " JOIN people ON id = friend WHERE person = ? ORDER BY username",
      call.person.id);
  while (rows.Next()) {
    friends.push_back({{"userId", rows.Number(0)},
                       {"name", rows.Text(1)},
                       {"username", rows.Text(2)},
                       {"image", rows.Text(3)},
                       {"friendsSince", rows.Text(4)}});
  }
  return Social({{"success", true}, {"data", std::move(friends)}});
}

HttpResponse RemoveFriend(Call& call, Database& database) {
  if (!database.Run("DELETE FROM friends WHERE (person = ?1 AND friend = ?2) OR (person = ?2 AND friend = ?1)",
                    call.person.id, WholeOf(call.body, "userId"))) {
    throw Refusal{404, "not_found", "You are no friends."};
  }
  return Social({{"success", true}});
}

}  // namespace

HttpResponse Social(Json answer) {
  answer["serverTime"] = Dates::Utc(Dates::Now(), 3);
  return Reply::Whole(answer);
}

void AddFriends(Backend& backend) {
  backend.storage.Keep("friends", Tables);
  backend.routes.Reads("GET /Friends/list", ListFriends);
  backend.routes.Writes("POST /Friends/remove", RemoveFriend);
}
