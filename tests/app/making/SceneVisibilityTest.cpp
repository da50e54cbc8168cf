/*
 * Checks the prompt for a scene's password from the click on Confirm to what the user then sees,
 * and the functions that read the service's replies and a scene's visibility. The prompt tests
 * start the whole program on a Stage, set a token, call AskPassword and then work the card as a
 * user would, by typing and clicking. What comes back is set beforehand, through the mood of a
 * MoodyService or a handler given to SmallWeb, and requests are counted to show what was really
 * sent. The last two tests need no stage and compare plain values.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/backend/access/QueltSceneVisibility.h"
#include "app/backend/client/Online.h"
#include "app/backend/session/UserData.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPrompt.h"
#include "engine/interface/controls/TextField.h"
#include "tests/support/app/MoodyService.h"
#include "tests/support/app/SmallWeb.h"

using Quelt::Approval::QueltSceneVisibility;
using Quelt::UI::QueltLoc;
using Quelt::UI::QueltPrompt;

namespace {

// Somebody is asked for the password of a scene.
struct Asked {
  // The service is declared before the stage, so it exists when the program starts and outlives it
  // at the end.
  MoodyService service;
  Stage stage{StartQuelt};
  // Goes along with the cancel callback as the object it belongs to, so it is kept for as long as
  // the test runs.
  Own<Object> person = Make<Object>();
  int cancelled = 0;

  Asked() {
    UserData::Instance->token = "mine";
    QueltSceneVisibility::AskPassword("12", "The cellar", "", {}, {person.Get(), [this] { ++cancelled; }});
  }
  void Answer() {
    stage.TypeInto("QueltPrompt/Card/Field0", "x");
    stage.Click("QueltPrompt/Card/Buttons/Confirm");
  }
  int Sent() { return service.Asked("/scenes/unlock"); }
};

}  // namespace

TEST(SceneVisibility, WhatGoesWrongWithAPasswordStandsAboveTheField) {
  Asked mila;
  Stage& stage = mila.stage;
  // One way for the request to go wrong, and the key of the text that must then be shown.
  struct Case {
    MoodyService::Mood mood;
    const char* key;
  };
  for (const Case& it : {Case{MoodyService::Broken, "visibility.error.failed"},
                         {MoodyService::Page, "visibility.error.failed"},
                         {MoodyService::Portal, "visibility.error.failed"},
                         {MoodyService::Half, "visibility.error.failed"},
                         {MoodyService::Empty, "visibility.error.failed"},
                         {MoodyService::Dropped, "approval.error.offline"},
                         {MoodyService::Expired, "approval.error.signedOut"}}) {
    mila.service.When("/scenes/unlock", it.mood, 1);
    // Five cases in a row expect the same words, so the message of the case before would satisfy
    // the wait at once. The count taken here makes it wait for a new request.
    int sent = mila.Sent();
    mila.Answer();
    std::string words = QueltLoc::Get(it.key);
    EXPECT_TRUE(SmallWeb::Until(stage,
                                [&] {
                                  // The card has to be ready for another try: the busy sign is
                                  // off, the typed password is still in the field, and the message
                                  // fits the case.
                                  Node& card = stage.Find("QueltPrompt/Card");
                                  const Node* busy = card.Child("Buttons/Busy");
                                  return mila.Sent() > sent && busy && !busy->active() &&
                                         !card.Below<TextField>()->text().empty() &&
                                         card.Child("Message")->Get<Label>()->text() == words;
                                }))
        << it.mood << ": " << Scenes::Find("QueltPrompt")->Find("Message")->Get<Label>()->text();
  }
  // A failure is not a cancellation: after seven of them the callback still hasn't run.
  EXPECT_EQ(mila.cancelled, 0);
}

TEST(SceneVisibility, NobodyHasToWaitForASlowAnswer) {
  Asked mila;
  mila.service.When("/scenes/unlock", MoodyService::Silent);
  mila.Answer();
  EXPECT_TRUE(SmallWeb::Until(mila.stage, [&] { return mila.Sent() == 1; }));
  // The first request is still unanswered, so this click must not send a second one; the count of
  // 1 further down proves it.
  mila.stage.Click("QueltPrompt/Card/Buttons/Confirm");  // once is enough
  mila.stage.Click("QueltPrompt/Card/Buttons/Cancel");
  EXPECT_EQ(mila.cancelled, 1);
  mila.service.When("/scenes/unlock", MoodyService::Well);
  // Waits half a second for something that must not happen: the prompt may not come back once it
  // was cancelled, although the service answers again.
  EXPECT_FALSE(SmallWeb::Until(mila.stage, [] { return QueltPrompt::IsOpen(); }, 0.5));
  EXPECT_EQ(mila.Sent(), 1);
  EXPECT_EQ(mila.cancelled, 1);
}

TEST(SceneVisibility, WhoGuessesTooOftenHasToWait) {
  // Only the unlocking path is answered with 429 and a wait of 30 seconds; any other request the
  // program makes gets a 404.
  SmallWeb web([](const HttpRequest& request) -> HttpResponse {
    if (!request.path.ends_with("/scenes/unlock")) return {.status = 404};
    return {.status = 429, .body = R"({"success":false,"reason":"slow_down","retryAfter":30})"};
  });
  // The address is set before the stage starts the program, so its requests go to this web from
  // the beginning.
  Online::Use({web.Link("")});
  Stage stage(StartQuelt);
  UserData::Instance->token = "mine";
  QueltSceneVisibility::AskPassword("12", "The cellar", "", [] {});
  auto answer = [&] {
    stage.TypeInto("QueltPrompt/Card/Field0", "x");
    stage.Click("QueltPrompt/Card/Buttons/Confirm");
  };
  auto asked = [&] { return web.Asked("POST /API/v1/scenes/unlock"); };
  Label& message = *stage.Find("QueltPrompt/Card/Message").Get<Label>();
  answer();
  EXPECT_TRUE(SmallWeb::Until(stage, [&] {
    return message.text() == QueltLoc::Get("visibility.error.slowDown", {30});
  })) << message.text();
  // Still within the 30 seconds, so this answer must stay on the device: the count remains 1.
  answer();
  EXPECT_EQ(asked(), 1);
  // 31 seconds take the clock just past the wait of 30, and the same password may be sent again.
  stage.Run(31);
  answer();
  EXPECT_TRUE(SmallWeb::Until(stage, [&] { return asked() == 2; }));
}

TEST(SceneVisibility, ASceneThatIsGoneIsNotAskedFor) {
  Stage stage(StartQuelt);
  UserData::Instance->token = "mine";
  auto person = Make<Object>();
  int cancelled = 0;
  // This id is not a number. Confirming must close the prompt and run the cancel callback once,
  // and both are checked right after the click, without waiting for any reply.
  QueltSceneVisibility::AskPassword("no number", "", "", {}, {person.Get(), [&] { ++cancelled; }});
  stage.TypeInto("QueltPrompt/Card/Field0", "x");
  stage.Click("QueltPrompt/Card/Buttons/Confirm");
  EXPECT_FALSE(QueltPrompt::IsOpen());
  EXPECT_EQ(cancelled, 1);
}

TEST(SceneVisibility, RepliesSayWhetherOneMayEnterAndHowLongToWait) {
  struct Case {
    int status;
    const char* text;
    bool ok;
    int wait;
    const char* reason;
  };
  // Only status 200 with a real true lets one in: 204 doesn't, nor does the text "yes". A wait
  // counts for 429 alone, where a missing one becomes 60 and 0 is raised to 1, while the 9 sent
  // with 403 is ignored. Keys may begin with a capital, and a body that isn't JSON gives no reason
  // instead of failing.
  for (const Case& it : {Case{200, R"({"success":true})", true, 0, ""},
                         {204, R"({"success":true})", false, 0, ""},
                         {429, R"({"Success":false,"reason":"slow_down"})", false, 60, "slow_down"},
                         {429, R"({"retryAfter":0})", false, 1, ""},
                         {403, R"({"retryAfter":9,"Reason":"forbidden"})", false, 0, "forbidden"},
                         {500, "<html>", false, 0, ""},
                         {200, R"({"success":"yes"})", false, 0, ""}}) {
    QueltSceneVisibility::Outcome outcome = QueltSceneVisibility::Read(it.status, it.text);
    EXPECT_EQ(outcome.ok, it.ok) << it.text;
    EXPECT_EQ(outcome.retryAfter, it.wait) << it.text;
    EXPECT_EQ(outcome.reason, it.reason) << it.text;
  }
  const char* locked = R"({"reason":"scene_password_required"})";
  EXPECT_TRUE(QueltSceneVisibility::IsLocked(403, locked));
  // The same body under 401 doesn't mean a locked scene; the status and the reason must both fit.
  EXPECT_FALSE(QueltSceneVisibility::IsLocked(401, locked));
}

TEST(SceneVisibility, OlderWordsStillCount) {
  TPScene scene;
  // "password" is read as a listed scene that asks for one, and an empty word as a listed scene
  // that doesn't.
  for (auto [word, seen, asks] : {std::tuple{"password", "listed", true},
                                  {"", "listed", false},
                                  {"private", "private", false},
                                  {"unlisted", "unlisted", false}}) {
    scene.Visibility = word;
    EXPECT_EQ(QueltSceneVisibility::OfScene(scene), seen) << word;
    EXPECT_EQ(QueltSceneVisibility::IsProtected(scene), asks) << word;
  }
  // A private scene doesn't ask for a password even when its flag for protection is set.
  scene.Visibility = "private";
  scene.Protected = true;
  EXPECT_FALSE(QueltSceneVisibility::IsProtected(scene));
}
