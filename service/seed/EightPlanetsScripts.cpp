// The scripts that lead through the lesson. One of them keeps the time: what people do only notes how far they are, so
// that every step comes once, whoever comes late, leaves or loses their line.
#include "service/seed/EightPlanets.h"

namespace {

constexpr const char *All = "All users connected", *Me = "User who triggered event", *GoOn = "Don't wait";

void Append(SeedPage::Blocks& to, const SeedPage::Blocks& more) { to.insert(to.end(), more.begin(), more.end()); }

// Blocks by the sentences that they make.
struct Writer {
  // Only a reference: a Writer must not outlive the page for which it makes blocks.
  SeedPage& page;

  Json Set(const char* variable, Json value) {
    return page.Block("variables_set_variable", {{"variable", variable}, {"value", std::move(value)}});
  }
  Json Raise(const char* variable) {
    return page.Block("variables_change_variable", {{"variable", variable}, {"amount", "1"}});
  }
  Json Compare(const char* how, Json left, Json right) {
    return page.Block(how, {{"left", std::move(left)}, {"right", std::move(right)}});
  }
  Json Is(const char* variable, int value) { return Compare("operators_equal", page.Value(variable), value); }
  // Written as "greater than one less", which is right for whole numbers only: at least 2 becomes
  // greater than 1.
  Json AtLeast(const char* variable, int value) {
    return Compare("operators_greater_than", page.Value(variable), value - 1);
  }
  Json Both(Json one, Json other) { return Compare("operators_and", std::move(one), std::move(other)); }
  Json Either(Json one, Json other) { return Compare("operators_or", std::move(one), std::move(other)); }
  Json If(Json condition, SeedPage::Blocks then) {
    return page.Block("control_if", {{"condition", std::move(condition)}}, std::move(then));
  }
  // Doesn't wait for the end of the speech, so the script that keeps the time is not held up by
  // it.
  Json Says(const std::string& who, const char* phrase, const char* to = All) {
    return page.Block("characters_say", {{"character", who}, {"phrase", phrase}, {"audience", to}, {"wait", GoOn}});
  }
  Json Done(const std::string& list, const char* task) {
    return page.Block("objectives_complete", {{"action", "Complete"}, {"task", list + "/" + task}, {"audience", All}});
  }
  // Everybody is in the same conversation and votes on the answers, so its outcome belongs to all.
  Json Talk(const std::string& dialogue, const std::string& who) {
    return page.Block(
        "dialogues_start",
        {{"dialogue", dialogue}, {"character", who}, {"audience", All}, {"mode", "vote"}, {"wait", GoOn}});
  }
  Json Switch(const char* block, const char* what, const std::string& id, const char* state) {
    return page.Block(block, {{what, id}, {"state", state}});
  }
  // Goes to the person who set off the trigger, so it belongs in scripts that a person starts, as
  // in Reward, and not in the one that runs by the clock.
  Json Badge(const char* badge) { return page.Block("score_badge", {{"badge", badge}, {"audience", Me}}); }
  Json Skill(const char* skill) {
    return page.Block("score_skill", {{"n", 10}, {"max", 10}, {"skill", skill}, {"audience", Me}});
  }
};

}  // namespace

Json EightPlanets::Show(SeedPage& page, const std::string& thing, bool on) {
  return page.Block("appearance_set_visibility",
                    {{"action", on ? "Show" : "Hide"}, {"target", thing}, {"audience", All}});
}

SeedPage::Blocks EightPlanets::Show(SeedPage& page, const std::vector<std::string>& things, bool on) {
  SeedPage::Blocks blocks;
  for (const std::string& thing : things) blocks.push_back(Show(page, thing, on));
  return blocks;
}

Json EightPlanets::AllowUse(SeedPage& page, const std::string& control, bool allow) {
  return page.Block("objects_allow", {{"action", allow ? "Allow" : "Block"}, {"control", control}, {"audience", All}});
}

// What people have carried about makes room for what is fixed.
SeedPage::Blocks EightPlanets::PutAway(SeedPage& page) const {
  // Used twice by Lead: when the first step ends with balls still missing, and before the sky is
  // hung. For each ball it clears the hands, the stand and the placed copy, then hides the stand
  // itself.
  SeedPage::Blocks blocks;
  for (const Lost& ball : lost_) {
    blocks.push_back(page.Block("items_take", {{"n", 1}, {"item", ball.item}, {"audience", All}}));
    blocks.push_back(page.Block("items_empty_spot", {{"spot", ball.stand}, {"audience", All}}));
    blocks.push_back(page.Block("items_visibility", {{"action", "Hide"}, {"placed", ball.placed}, {"audience", All}}));
    blocks.push_back(Show(page, ball.stand, false));
  }
  return blocks;
}

// Each step ends when people have done what it asks for, or after so many seconds: nobody gets stuck.
void EightPlanets::Lead(SeedPage& page, const Library& talks, const std::string& finalRound) const {
  // Builds one script that runs every second, with one condition for each step. "stage" is the
  // step people are in, "done" the last one they finished, and "clock" the seconds since the stage
  // began. The small scripts at the end only set "done"; moving on is left to the conditions.
  // Screens, Controls and Films must have run, as their ids are built into the blocks.
  Writer write{page};
  SeedPage::Blocks steps;
  int number = 0;
  // The seconds limit the stage that ends here, and the blocks are what happens at its end. So
  // step(75, ...) starts the talk with Hugo once stage 2 is finished or has lasted 75 seconds.
  // Steps are numbered by the order of these calls: one put in between also shifts the numbers
  // used by done() below and the 8 in Reward.
  const auto step = [&](int seconds, SeedPage::Blocks then) {
    ++number;
    // These two come first: a later block of the same step may then set the clock again, as
    // alone() does, and whatever the blocks set off already meets the new stage.
    SeedPage::Blocks blocks{write.Set("stage", number + 1), write.Set("clock", 0)};
    Append(blocks, then);
    // A step that has just been taken doesn't pull the next one along: the clock is back at 0, and
    // "done" is not set beyond the current stage here.
    steps.push_back(write.If(write.Both(write.Is("stage", number),
                                        write.Either(write.AtLeast("done", number), write.AtLeast("clock", seconds))),
                             std::move(blocks)));
  };
  const auto talk = [&](const char* name) {
    const auto found = talks.find(name);
    return found == talks.end() ? std::string() : found->second;
  };
  const auto stop = [&](const char* name) {
    return page.Block("dialogues_stop", {{"dialogue", talk(name)}, {"audience", All}});
  };
  const auto together = [&](Json block) { return write.If(write.AtLeast("people", 2), {std::move(block)}); };
  // Shortens the next stage for somebody who has nobody to talk with, by starting its clock late.
  // The value must stay below the limit of that stage, or it would be skipped at once.
  const auto alone = [&](int seconds) { return write.If(write.Is("people", 1), {write.Set("clock", seconds)}); };

  // The rest of the search, done for people who ran out of time: the balls are put away, the fixed
  // ones appear, and the tasks are ticked off. It runs only if "found" is still below 3.
  SeedPage::Blocks home = PutAway(page);
  home.push_back(write.Set("found", 3));  // as the screen tells
  Append(home, Show(page, stood_));
  for (const char* task : {"t.ada", "t.mars", "t.jupiter", "t.neptune"}) home.push_back(write.Done(looseTasks_, task));
  step(420, {write.If(write.Compare("operators_smaller_than", page.Value("found"), 3), std::move(home)),
             write.Says(ada_, "p.ada.back"), page.Block("objectives_start", {{"list", truthTasks_}, {"audience", All}}),
             // He waits beside her: sent to a point, he would stroll off again before people reach him.
             page.Block("characters_follow", {{"character", hugo_}, {"target", "char:" + ada_}, {"distance", 2}})});
  step(75, {write.Talk(talk("hugo"), hugo_)});
  // The lock can be used from here on. A right code in stage 4 sets "done" to 4, and then Vera has
  // no need to open.
  step(90, {stop("hugo"), page.Block("characters_stop", {{"character", hugo_}}), AllowUse(page, lock_, true),
            page.Block("present_call", {{"caller", "V."},
                                        {"line1", "n.1"},
                                        {"line2", "n.2"},
                                        {"line3", "n.3"},
                                        {"audience", All},
                                        {"wait", GoOn}})});
  // Whoever finds the code needs nobody to open for them.
  step(150,
       {write.If(write.Compare("operators_smaller_than", page.Value("done"), 4), {write.Says(vera_, "p.vera.open")}),
        page.Block("zones_open_gate", {{"gate", stairs_}, {"audience", All}})});
  step(40, {write.Done(truthTasks_, "t.stairs"), write.Talk(talk("vera"), vera_)});

  // Opens both zones and changes the screen, so that people can take a side. Red and blue each get
  // a clue of their own.
  SeedPage::Blocks sides{
      stop("vera"),
      page.Block("characters_go_to", {{"character", vera_}, {"point", middle_}, {"audience", All}, {"wait", GoOn}}),
      write.Switch("zones_switch", "zone", forDistances_, "On"),
      write.Switch("zones_switch", "zone", forSizes_, "On"),
      Show(page, tonight_, false),
      Show(page, question_),
      together(write.Says(vera_, "p.vera.talk"))};
  for (const auto& [team, clue] : {std::pair{"team:team.red", "k.red"}, {"team:team.blue", "k.blue"}})
    sides.push_back(page.Block("kit_add_clue", {{"clue", clue}, {"audience", team}}));
  // The next stage lasts 50 seconds, so one person alone waits just 5 of them. The 30 below
  // likewise leaves 20 of 50.
  sides.push_back(alone(45));
  step(90, std::move(sides));
  // With the voice effect off in both zones, the two sides are no longer kept apart by it when
  // Vera asks them to move.
  SeedPage::Blocks aloud;
  for (const std::string& zone : {forDistances_, forSizes_})
    aloud.push_back(page.Block("zones_set_effect", {{"effect", "voice"}, {"zone", zone}, {"state", "Off"}}));
  aloud.push_back(together(write.Says(vera_, "p.vera.move")));
  aloud.push_back(alone(30));
  step(50, std::move(aloud));

  const auto people = [&](const std::string& in) { return page.Block("reporter_zone_players", {{"target", in}}); };
  // at() throws if Films has not stored this key.
  const auto film = [&](const char* name) {
    return page.Block("present_cutscene", {{"cutscene", films_.at(name)}, {"audience", All}, {"wait", GoOn}});
  };
  SeedPage::Blocks distances = Show(page, distances_);
  Append(distances, Show(page, signs_, false));
  Append(distances, {Show(page, trueDistances_), film("f.dist")});
  SeedPage::Blocks sizes = Show(page, sizes_);
  Append(sizes, {Show(page, trueSizes_), film("f.size")});
  // The counts are read when the script runs, not when the page is built.
  const auto more = [&](const std::string& zone, const std::string& than, SeedPage::Blocks then) {
    return write.If(write.Compare("operators_greater_than", people(zone), people(than)), std::move(then));
  };
  // Exactly one of the three cases holds. With 3 people for distances and 2 for sizes, the
  // distances win; 2 and 2, or nobody in either zone, shows that neither does. The zones are
  // switched off only after the counting.
  step(50, {Show(page, question_, false), more(forDistances_, forSizes_, std::move(distances)),
            more(forSizes_, forDistances_, std::move(sizes)),
            write.If(write.Compare("operators_equal", people(forSizes_), people(forDistances_)),
                     {Show(page, noTruth_), film("f.both")}),
            write.Done(truthTasks_, "t.stand"), write.Switch("zones_switch", "zone", forDistances_, "Off"),
            write.Switch("zones_switch", "zone", forSizes_, "Off")});
  step(25, {write.Says(ada_, "p.ada.quiz")});
  const auto quiz = [&](const char* pacing) {
    return page.Block("quiz_start", {{"quiz", finalRound}, {"audience", All}, {"pacing", pacing}, {"wait", GoOn}});
  };
  // Somebody alone goes at their own speed; two or more play together.
  step(10, {write.If(write.Is("people", 1), {quiz("self")}), write.If(write.AtLeast("people", 2), {quiz("live")})});
  // Comes when all have finished or after 360 seconds, so the quiz is stopped for those still in
  // it. The balls on their stands give way to those that hang, and the switch for the sky appears.
  SeedPage::Blocks sky{page.Block("quiz_stop", {{"quiz", finalRound}, {"audience", All}}),
                       write.Done(truthTasks_, "t.quiz")};
  Append(sky, PutAway(page));
  Append(sky, Show(page, stood_, false));
  Append(sky, Show(page, hung_));
  sky.push_back(Show(page, sky_));
  sky.push_back(write.Says(ada_, "p.ada.sky"));
  step(360, std::move(sky));
  // Also reached after 30 seconds without a press, so the sky is lit here for everybody in any
  // case.
  step(30, {page.Block("objects_set_state", {{"state", sky_ + "|On"}, {"audience", All}}),
            page.Block("present_card", {{"card", "f.next"}, {"audience", All}}),  // the results come after it
            write.Says(vera_, "p.vera.thanks"), page.Block("score_end")});
  // The time runs until the last step has been taken: afterwards, people read their results in peace.
  steps.insert(steps.begin(), write.If(write.Compare("operators_smaller_than", page.Value("stage"), number + 1),
                                       {write.Raise("clock")}));
  // The clock is raised before the steps look at it, in the same run. After step 12 the stage is
  // 13 and the counting stops.
  page.When(page.Block("events_every_seconds", {{"seconds", 1}}), std::move(steps));

  // What ends a step early.
  const auto done = [&](Json when, int step) {
    // An event counts only in its own stage. If the loft is entered in stage 4, "done" stays as it
    // is, and no later step is brought forward. Stages 7 to 10 have no such event here and end by
    // the clock.
    page.When(std::move(when), {write.If(write.Is("stage", step), {write.Set("done", step)})});
  };
  // Hugo answers by stage: in stage 2 talking to him ends the waiting, in stage 1 he has a phrase
  // for the one who asks. In later stages this script does nothing.
  page.When(page.Block("trigger_character_talked_to", {{"character", hugo_}}),
            {write.If(write.Is("stage", 2), {write.Set("done", 2)}),
             write.If(write.Is("stage", 1), {write.Says(hugo_, "p.hugo.none", Me)})});
  done(page.Block("trigger_dialogue_ends", {{"dialogue", talk("hugo")}, {"outcome", "*"}}), 3);
  done(page.Block("trigger_keypad_code", {{"keypad", lock_}, {"which", "Right"}}), 4);
  done(page.Block("trigger_zone_first", {{"zone", loft_}}), 5);
  done(page.Block("trigger_dialogue_ends", {{"dialogue", talk("vera")}, {"outcome", "*"}}), 6);
  done(page.Block("trigger_quiz_all_finished", {{"quiz", finalRound}}), 11);
  done(page.Block("trigger_control_state", {{"state", sky_ + "|On"}}), 12);
}

// What each of them gets for themselves.
void EightPlanets::Reward(SeedPage& page, const Library& talks, const Library& sheets) const {
  Writer write{page};
  const auto enters = [&](const std::string& zone) {
    return page.Block("trigger_zone_player", {{"action", "Enters"}, {"zone", zone}});
  };
  // Entering a zone counts as working together at any stage. The badge needs more: stage 8,
  // between Vera's call to move and the counting, and a member of the team that is named as the
  // other one for this zone.
  const auto side = [&](const std::string& zone, const char* otherTeam) {
    page.When(enters(zone),
              {write.Skill("e.together"),
               write.If(write.Both(write.Is("stage", 8), page.Block("reporter_i_am_in_team", {{"target", otherTeam}})),
                        {write.Badge("b.mind")})});
  };
  side(forDistances_, "team.red");
  side(forSizes_, "team.blue");
  page.When(enters(neptune_), {write.Badge("b.far")});
  page.When(page.Block("trigger_item_given", {{"item", ""}}), {write.Skill("e.together")});
  page.When(page.Block("trigger_hunt_done", {{"hunt", stars_}}),
            {write.Badge("b.north"), page.Block("kit_add_clue", {{"clue", "k.north"}, {"audience", Me}})});
  page.When(page.Block("trigger_spot_complete", {{"spot", hugo_}}),
            {write.Says(hugo_, "p.hugo.found"), write.Badge("b.tomato")});
  // The vote was shared, so the badge goes to all and not just to the person behind the trigger.
  if (const auto hugo = talks.find("hugo"); hugo != talks.end()) {
    page.When(page.Block("trigger_dialogue_ends", {{"dialogue", hugo->second}, {"outcome", "first"}}),
              {page.Block("score_badge", {{"badge", "b.lie"}, {"audience", All}})});
  }
  // Ada hands over the note. Whose role nobody has gives its card to all.
  const auto ada = talks.find("ada");
  // What follows needs this conversation; a script that doesn't must be added above, or it is lost
  // when Ada has none.
  if (ada == talks.end()) return;
  SeedPage::Blocks cards{
      page.Block("docs_open", {{"document", "sheet:" + sheets.at("note")}, {"page", 1}, {"audience", Me}})};
  for (const auto& [role, clue] : {std::pair{"r.lookout", "k.looks"}, {"r.pilot", "k.scale"}, {"r.owl", "k.night"}}) {
    // The roles are counted when the conversation ends, not when the page is built. If nobody is
    // "r.pilot" by then, everybody gets "k.scale".
    cards.push_back(
        write.If(write.Compare("operators_equal", page.Block("reporter_players_with_role", {{"target", role}}), 0),
                 {page.Block("kit_add_clue", {{"clue", clue}, {"audience", All}})}));
  }
  page.When(page.Block("trigger_dialogue_ends", {{"dialogue", ada->second}, {"outcome", "counted"}}), std::move(cards));
}
