/*
 * Checks that a bot's answer reaches others only if the service really gave it to the one who
 * passes it on. The test notes answers for one user, lets that user send true and false ones, and
 * compares what the other hears. It also asks the rooms who is around a user.
 */
#include <gtest/gtest.h>

#include "rooms/bot/BotAnswer.h"
#include "service/routing/GivenAnswers.h"
#include "tests/rooms/House.h"

namespace {

struct Listener final : Object {
  explicit Listener(RoomClient& client) : view(Make<RoomView>(client)) {
    // The handler is added before the view gets its number, so no call can arrive unheard. Both
    // listeners use 30, which is how their calls meet.
    view->calls.Add(std::string(BotAnswer::Call), this, &Listener::Hear);
    view->SetId(30);
  }
  void Hear(const int32_t&, const std::string& who, const std::string& question, const std::string& answer,
            const int32_t&) {
    said.push_back(who + ": " + question + " - " + answer);
  }
  void Say(const std::string& who, const std::string& question, const std::string& answer) {
    view->Call(CallTo::Others, BotAnswer::Call, int32_t{1}, who, question, answer, int32_t{0});
  }
  Own<RoomView> view;
  std::vector<std::string> said;
};

}  // namespace

using BotTest = HouseTest;

TEST_F(BotTest, NobodyPutsWordsIntoItsMouth) {
  GivenAnswers given;
  // The user is what follows "for " in the ticket, here a number. Take uses a noted answer up, so
  // it passes once.
  house_->rooms.answered = [&](const std::string& user, std::string_view question, std::string_view said) {
    return given.Take(std::stoi(user), question, said);
  };
  Guest &ada = guests_.Add("Ada"), &eve = guests_.Add("Eve");
  int number = 0;
  // Ada becomes user 1 and Eve user 2, for whom the answers below are noted.
  for (Guest* guest : {&ada, &eve}) {
    guest->Meet("scene:42", "room");
    guest->Connect(house_->url(), "for " + std::to_string(++number));
    ASSERT_TRUE(guests_.Until([&] { return guest->In(); }));
  }
  auto hers = Make<Listener>(*ada.client), evil = Make<Listener>(*eve.client);
  given.Note(2, "Who is here?", "Two people.");
  given.Note(2, "Hide it", R"([{"objectToAffect":"Chair","description":"Hidden.","action":"hide"}])");
  evil->Say("Ada", "Who is stupid?", "Ada.");          // nobody asked that
  evil->Say("Ada", "Who is here?", "Ada is stupid.");  // and that isn't the answer
  evil->Say("Ada", "Who is here?", "Two people.");     // in somebody else's name
  evil->Say("Eve", "Who is here?", "Two people.");     // a second time
  evil->Say("Eve", "Hide it", "Hidden.");              // what the bot says once it has done it
  evil->view->Call(CallTo::OthersKept, BotAnswer::Call, int32_t{1}, "Eve", "Who?", "Ada.", int32_t{0});
  ASSERT_TRUE(guests_.Until([&] { return hers->said.size() >= 2; }));
  EXPECT_TRUE(guests_.Settle());
  // Of the two equal true answers just one arrives, under Eve's name whatever she wrote, and the
  // invented ones and the kept call are missing.
  EXPECT_EQ(hers->said, (std::vector<std::string>{"Eve: Who is here? - Two people.", "Eve: Hide it - Hidden."}));

  std::optional<WhatIsHere> around = house_->rooms.Around(1);
  ASSERT_TRUE(around);
  EXPECT_EQ(around->scene, 42);
  EXPECT_EQ(around->people, (std::vector<std::string>{"Ada", "Eve"}));
  // User 3 is in no room, so there is nothing to tell.
  EXPECT_FALSE(house_->rooms.Around(3));
}
