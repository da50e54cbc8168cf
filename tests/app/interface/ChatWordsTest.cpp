/*
 * Checks that typed text reaches a label letter for letter, whether set alone, placed inside
 * markup or shown as a message below a name.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/kit/QueltChatWords.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;

TEST(ChatWords, WhatPeopleWriteIsNeverMarkup) {
  Stage stage(StartQuelt);
  Label& label = stage.Add("Words").Add<Label>();
  auto shown = [&] { return label.layout().text(); };
  for (const std::string typed : {"<b>bold</b> & 2 < 3", "</noparse><b>x</b>", "</NoParse><size=200>y", ""}) {
    QueltChatWords::Typed(&label, typed);
    EXPECT_EQ(shown(), typed);
    // Tags are on here: the italics must vanish from what is shown while the tags inside the typed
    // text stay readable.
    label.SetTags(true).SetText("<i>" + QueltChatWords::Plain(typed) + "</i>");
    std::string seen = shown();
    std::erase_if(seen, [](char c) { return (c & 0x80) != 0; });  // the space without width
    EXPECT_EQ(seen, typed);
  }
  QueltChatWords::Message(&label, "<b>Eve", "hello");
  EXPECT_EQ(shown(), "<b>Eve\nhello");
  QueltChatWords::Message(&label, "", "mine");
  EXPECT_EQ(shown(), "mine");
}
