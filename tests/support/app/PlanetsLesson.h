#pragma once
#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/controls/QueltControl.h"
#include "app/activity/dialogues/DialogueTalk.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/roles/QueltBriefingCard.h"
#include "app/activity/roles/QueltRolePicker.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/values/VariablesManager.h"
#include "tests/support/app/ThingNames.h"
#include "tests/support/app/Visitor.h"

// The first lesson that newcomers play, as somebody in its room plays it. Its scripts count its parts from 0, when
// people come in, to 14, when they have their results and look at what they chose.
struct PlanetsLesson {
  Visitor& visitor;

  static constexpr const char* Title = "The eight planets";
  static constexpr int Parts = 14;
  static Variable* Value(const char* name) {
    ExecutableContext* page = PageExecutionRegistry::GetContext("planets");
    return page && page->PageVariables ? page->PageVariables->GetVariableByKey(name) : nullptr;
  }
  static int Part() { return Value("stage") ? Value("stage")->Int() : -1; }

  // With a role, and its briefing read.
  bool Enter(const char* role = "r.owl") {
    visitor.Row(visitor.FindScene(Title)).startOnlineDirectly();
    return visitor.Arrive() && visitor.Appear() && visitor.Until([] { return Part() >= 0; }) && TakeRole(role);
  }
  // An empty room stays open for a while. Whoever comes back to it has their role again, and may be asked whether they
  // want another.
  bool TakeRole(const char* role) {
    const auto has = [&] { return Quelt::Creator::QueltPlayers::RoleOf() == role; };
    if (!visitor.Until([&] { return has() || Quelt::Creator::QueltRolePicker::IsOpen(); }, 40)) return false;
    const bool again = has();
    if (!again) Quelt::Creator::QueltPlayers::Take(role, std::nullopt);
    // Open, it would keep the results waiting. Whoever has their role again may not be told once more what it is.
    const auto isTold = [&] {
      if (again) Quelt::Creator::QueltRolePicker::Close();
      return Quelt::Creator::QueltBriefingCard::IsOpen();
    };
    if (!visitor.Until(isTold, again ? 5 : 20)) return again;
    visitor.Run(0.5);
    visitor.stage.Click("players.briefing.start");
    return visitor.Until([] { return !Quelt::Creator::QueltBriefingCard::IsOpen(); }, 10);
  }
  // In either language.
  static bool IsNamed(std::string_view shown, std::string_view english) {
    static const Json words = ReadJson(Assets::Read("lessons/eight-planets.words.json").value_or("")).OrDefault();
    return IsCalled(shown, english) || std::ranges::any_of(words, [&](const Json& one) {
             return TextOf(one, "en") == english && TextOf(one, "fr") == shown;
           });
  }
  static Quelt::Creator::QueltControl& Control(const char* name) {
    const auto& present = Quelt::Creator::QueltControl::Present();
    return **std::ranges::find_if(present, [&](auto* one) { return IsNamed(one->element().myName, name); });
  }

  static void TalkTo(std::string_view name) {
    using namespace Quelt::Creator;
    for (QueltCharacter* one : std::vector(QueltCharacter::Present())) {
      if (IsNamed(one->element().myName, name)) (*DialogueTalk::TalkedTo)(*one);
    }
  }

  // Ada lets them, once they have their results.
  bool BeginAgain() {
    if (!Ask("Reply_n.again.yes")) return false;
    return visitor.Until([] { return Part() == 0; }, 30);
  }
  // Talks with Ada on the terrace, and chooses this reply.
  bool Ask(const std::string& reply) {
    const auto isOffered = [&] {
      if (!visitor.stage.Has(reply)) TalkTo("Ada");
      return visitor.Until([&] { return visitor.stage.Has(reply); }, 5);
    };
    if (!visitor.Until(isOffered, 60)) return false;
    visitor.Run(0.5);
    visitor.stage.Click(reply);
    return true;
  }

  bool Reaches(int part, double seconds = 20) {
    return visitor.Until([&] { return Part() >= part; }, seconds);
  }
  // Without waiting for anybody.
  bool GoTo(int part) {
    if (Part() == 0) Control("Bell").Pressed();
    while (Part() < part) {
      const int before = Part();
      if (before > 0) Value("clock")->Set(10000);
      if (!Reaches(before + 1)) return false;
    }
    return Part() == part;
  }
  // She needn't wait until the place of somebody who has gone is given up.
  static void PlayAlone() { Value("people")->Set(1); }
  // So many seconds into the part of now, with all that happens until then.
  bool WaitUntil(int second) {
    return visitor.Until([&] { return Value("clock")->Int() >= second; }, second + 10);
  }

  // Takes a thing, and puts it where it belongs.
  bool CarryHome(const char* name, std::string_view type = {}) {
    using namespace Quelt::Creator;
    for (QueltItem* item : std::vector(QueltItem::Present())) {
      if (item->element().myName != name || !visitor.Until([&] { return item->Def() != nullptr; }, 10)) continue;
      if (!type.empty() && item->block().type != type) continue;
      for (QueltDropSpot* stand : QueltDropSpot::Present()) {
        if (stand->Person() || !stand->Accepts(item->Unit())) continue;
        if (!visitor.Until([&] { return stand->Shown() && item->ShownForMe(); }, 10)) return false;
        QueltItemRoom::Take(*item, false);
        if (!visitor.Until([] { return QueltBag::Hand() != nullptr; }, 10)) return false;
        stand->PutHand();
        return visitor.Until([&] { return stand->Complete(); }, 10);
      }
    }
    return false;
  }
};
