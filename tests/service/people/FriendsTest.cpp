/*
 * Plays friend requests, friendships and online notices through the HTTP routes as Ada and Bob.
 * The fixture puts a recorder in backend.tell, so what the server announces lands in `told` in the
 * order of the calls; tests clear it before a step whose news they compare whole. Waiting times
 * are tested by moving the stored times back in the database, not by sleeping.
 */
#include "service/people/Asked.h"
#include "service/people/Presence.h"
#include "tests/service/Visitor.h"
#include "tests/support/Patience.h"

namespace {

struct FriendsTest : AdaAndBob {
  std::vector<std::string> told;  // "bob friend_invite"
  FriendsTest() {
    backend.tell = [this](int64_t person, const std::string& event, const Json&) {
      // Whoever isn't Ada is written down as "bob", so news for a third visitor would look like
      // his.
      told.push_back((person == ada.id ? "ada " : "bob ") + event);
    };
  }
  Json Ask(const Visitor& who, const std::string& to) { return who.Post("/FriendInvitations/create", {{"to", to}}); }
  std::string IdOf(const Json& reply) { return TextOf(PartOf(reply, "data"), "id"); }
  Json Do(const Visitor& who, const std::string& verb, const std::string& id) {
    return who.Post("/FriendInvitations/" + verb + "/" + id, Json::object());
  }
  size_t Friends(const Visitor& who) { return who.Get("/Friends/list")["data"].size(); }
};

}  // namespace

TEST_F(FriendsTest, TwoWhoAskEachOtherMakeOneRequest) {
  const std::string id = IdOf(Ask(ada, "bob"));
  EXPECT_EQ(told, (std::vector<std::string>{"bob friend_invite", "ada friend_invite"}));
  // Asking again from the same side succeeds and carries alreadyPending in its data, while the
  // crossed request from the other side is turned down with it as the reason. Both lead to the one
  // request.
  EXPECT_EQ(Ask(ada, "BOB")["data"]["alreadyPending"], true);
  const Json crossed = Ask(bob, "ada@example.org");
  EXPECT_EQ(crossed["reason"], "alreadyPending");
  EXPECT_EQ(crossed["invitation"]["id"], id);
  EXPECT_EQ(Do(ada, "accept", id)["reason"], "not_found");  // nobody says yes for another

  told.clear();
  EXPECT_EQ(Do(bob, "accept", id)["data"]["status"], "accepted");
  EXPECT_EQ(told, (std::vector<std::string>{"bob friend_invite_accepted", "ada friend_invite_accepted"}));
  EXPECT_EQ(Do(bob, "refuse", id)["status"], "accepted");  // it was answered on another device
  EXPECT_TRUE(Friends(ada) == 1 && Friends(bob) == 1);
  EXPECT_EQ(Ask(bob, "ada")["reason"], "alreadyFriends");
  told.clear();
  bob.Post("/Friends/remove", {{"userId", ada.id}});
  EXPECT_EQ(told, (std::vector<std::string>{"ada friend_removed", "bob friend_removed"}));
  EXPECT_TRUE(Friends(ada) == 0 && Friends(bob) == 0);
}

TEST_F(FriendsTest, ARefusalStandsForLongerEachTime) {
  auto later = [&](int seconds) {
    const std::string by = "-" + std::to_string(seconds) + " seconds";
    backend.storage.Write([&](Database& database) {
      // Shifts the answer time of all requests, so earlier refusals age along with the latest.
      database.Run("UPDATE friendRequests SET responded = strftime('%Y-%m-%dT%H:%M:%SZ', responded, ?)", by);
    });
  };
  // With a wait of 60, moving back 55 seconds leaves about 5 to go, give or take the time the test
  // itself takes. Another 6 make 61, so the next round's request gets through and its refusal
  // meets the longer wait.
  for (int wait : {60, 600, 3600}) {
    Do(bob, "refuse", IdOf(Ask(ada, "bob")));
    later(wait - 5);
    const Json refused = Ask(ada, "bob");
    EXPECT_EQ(refused["reason"], "slow_down");
    EXPECT_NEAR(WholeOf(refused, "retryAfter"), 5, 2);
    later(6);
  }
  const std::string theirs = IdOf(Ask(bob, "ada"));  // whoever refused may ask at once
  EXPECT_FALSE(theirs.empty());
  Do(bob, "cancel", theirs);
  Do(bob, "cancel", IdOf(Ask(bob, "ada")));
  Do(bob, "cancel", IdOf(Ask(bob, "ada")));
  EXPECT_EQ(Ask(bob, "ada")["reason"], "slow_down");  // to ask and withdraw all the time nags as well
}

TEST_F(FriendsTest, ALateRefusalStandsAsWell) {
  const std::string id = IdOf(Ask(ada, "bob"));
  backend.storage.Write([](Database& database) {
    // Only the asking is made old. The refusal comes now, and the wait has to run from it.
    database.Run("UPDATE friendRequests SET created = strftime('%Y-%m-%dT%H:%M:%SZ', 'now', '-2 days')");
  });
  Do(bob, "refuse", id);
  EXPECT_EQ(Ask(ada, "bob")["reason"], "slow_down");
}

TEST_F(FriendsTest, AnAddressLeadsToWhoseItIs) {
  Visitor eve{backend};
  eve.Register("bob@example.org");  // as her name
  EXPECT_EQ(Ask(ada, "bob@example.org")["data"]["toUsername"], "bob");
}

TEST_F(FriendsTest, AddressesCantBeTriedOneAfterAnother) {
  int found = 0;
  // A first request and an alreadyPending both count as found, since either gives away that the
  // address belongs to somebody.
  for (int i = 0; i < 20; ++i) found += Ask(ada, "bob@example.org")["reason"] != "slow_down";
  EXPECT_LE(found, Guesses::Tries);
}

TEST_F(FriendsTest, ARestartAnnouncesNobody) {
  Do(bob, "accept", IdOf(Ask(ada, "bob")));
  told.clear();
  std::mutex lock;
  std::unordered_set<int64_t> here{ada.id};
  auto people = [&] {
    std::lock_guard hold(lock);
    return here;
  };
  auto until = [&](auto holds) {
    for (Patience patience(30); !holds() && patience.Lasts();)
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    return holds();
  };
  auto online = [&] { return bob.Get("/Friends/list")["data"][0]["online"] == true; };
  {
    Presence presence(backend, people);
    EXPECT_TRUE(until(online));
  }
  EXPECT_EQ(told, std::vector<std::string>{"bob friend_online"});
  here.clear();
  {
    Presence again(backend, people);  // her line isn't back yet
    // Ada is missing for three rounds, yet she must stay online in Bob's list.
    std::this_thread::sleep_for(std::chrono::duration<double>(3 * Presence::Every));
    EXPECT_TRUE(online());
    // Locals go in reverse order, so this lock is released before `again` is destroyed and
    // people() isn't blocked meanwhile.
    std::lock_guard hold(lock);
    here.insert(ada.id);
  }
  EXPECT_EQ(told.size(), 1u);
}
