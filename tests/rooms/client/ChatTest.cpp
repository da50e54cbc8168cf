/*
 * Checks that chat lines carry the name the service knows, that their sender can't withdraw or
 * flood them, and that latecomers read the same. Listeners on the chat's view collect lines as
 * "name: text", and the tests compare two such lists.
 */
#include <gtest/gtest.h>

#include "rooms/wire/Chat.h"
#include "tests/rooms/House.h"

namespace {

struct ChatListener final : Object {
  explicit ChatListener(RoomClient& client) : view(Make<RoomView>(client)) {
    view->calls.Add(std::string(Chat::Call), this, &ChatListener::Hear);
    view->SetId(Chat::View);
  }
  void Hear(const std::string& text, const std::string& name) { said.push_back(name + ": " + text); }
  Own<RoomView> view;
  std::vector<std::string> said;
};

}  // namespace

struct ChatTest : HouseTest {
  Guest& Come(const std::string& name) {
    Guest& guest = guests_.Add(name);
    guest.Meet("scene:42", "room");
    // The guest is already counted here, so Ada is user 101 and Eve 102.
    guest.Connect(house_->url(), "for " + std::to_string(100 + guests_.all.size()));
    EXPECT_TRUE(guests_.Until([&] { return guest.In(); }));
    return guest;
  }
};

TEST_F(ChatTest, TheServiceSaysWhoWroteAndNobodyTakesItBack) {
  Guest &ada = Come("Ada"), &eve = Come("Eve");
  auto hers = Make<ChatListener>(*ada.client), evil = Make<ChatListener>(*eve.client);
  evil->view->Call(CallTo::EveryoneInOrderKept, Chat::Call, "I resign", "Ada");
  EXPECT_TRUE(guests_.Until([&] { return hers->said.size() == 1; }));
  EXPECT_EQ(hers->said[0], "Eve: I resign");

  evil->view->CallOne(ada.client->me(), Chat::Call, "psst", "Ada");       // to one alone
  evil->view->Call(CallTo::EveryoneInOrderKept, Chat::Call, " ", "Ada");  // nothing
  auto elsewhere = Make<RoomView>(*eve.client);                           // a place without these rules
  elsewhere->SetId(Chat::View + 1);
  elsewhere->Call(CallTo::EveryoneInOrderKept, Chat::Call, "hidden", "Ada");
  // Neither of these may empty the history; the latecomer's list at the end would show it.
  evil->view->ForgetCalls(Chat::Call);
  evil->view->ForgetAllCalls();
  for (int i = 0; i < 50; ++i) evil->view->Call(CallTo::EveryoneInOrderKept, Chat::Call, "spam", "Ada");
  hers->view->Call(CallTo::EveryoneInOrderKept, Chat::Call, "enough", "");
  EXPECT_TRUE(guests_.Until([&] { return std::ranges::count(hers->said, "Ada: enough") == 1; }));
  EXPECT_LE(hers->said.size(), 2 + Chat::Pace::Most + 1);

  Guest& late = guests_.Add("Late");
  Own<ChatListener> his;
  // The listener is made at the moment of joining, so that the kept lines find it. Come would
  // return too late for that.
  late.client->RoomJoined.Listen(&late, [&] { his = Make<ChatListener>(*late.client); });
  late.Meet("scene:42", "room");
  late.Connect(house_->url(), "for 7");
  EXPECT_TRUE(guests_.Until([&] { return his && his->said.size() == hers->said.size(); }));
  // Equal in order too. A whisper that had reached Ada alone, or a line taken back, would make the
  // lists differ.
  EXPECT_EQ(his->said, hers->said);
}
