/*
 * Builds a playable lesson in two steps. Cast, Talks, Items and Sheets first make definitions for
 * a library; Furnish then gets their ids there in a Shelf and places things, zones, tasks and
 * scripts that refer to them. Placing a thing yields an id, which is kept in a member, so whatever
 * speaks of a thing has to come after the call that places it. Texts are found in words_ by keys
 * with dotted prefixes, and page variables such as "stage", "found" and "done" carry the state of
 * play between scripts and talks.
 */
#include "service/seed/EightPlanets.h"

#include <algorithm>

#include "base/Files.h"
#include "service/seed/SeedCharacter.h"
#include "service/seed/SeedDialogue.h"
#include "service/seed/SeedSheet.h"

namespace {
// Jupiter, 5.2 times as far from the sun as the Earth, comes to 8.95 + 0.8 * 5.2 = 13.11, the very
// z at which Furnish lays the lost one.
constexpr double Step = 0.8, Sun = 8.95;  // the way from the sun to the Earth, and where the sun lies
constexpr SeedScene::Size Ball(double across) { return {across, across, across}; }
}  // namespace

// The order counts: from the sun outwards, as the distances in Sides are matched to it by index,
// and the rows of signs and balls follow it too.
const std::vector<EightPlanets::Planet> EightPlanets::planets_{
    {"mercury", 0.031, "#CFC4B2"}, {"venus", 0.076, "#E39A54"},   {"earth", 0.08, "#3F7FC9"},
    {"mars", 0.043, "#B5502F"},    {"jupiter", 0.897, "#D9A877"}, {"saturn", 0.756, "#E3C98F"},
    {"uranus", 0.321, "#8FD1B5"},  {"neptune", 0.311, "#3F62C9"}};

// A file that can't be read is parsed as empty text, so making the lesson doesn't stop here.
EightPlanets::EightPlanets(const std::filesystem::path& samples)
    : words_(ReadJson(Files::Read(samples / "eight-planets.json").value_or("")).OrDefault()) {}

// A key without words comes back as its own text, so a gap shows up as "m.mars" on a sign. Places
// that take several languages use words_.value instead and get an empty object.
std::string EightPlanets::Say(const std::string& id) const {
  auto found = words_.find(id);
  return found == words_.end() ? id : TextOf(*found, "en");
}

// Their names give nothing away. Who looks closer reads what they are made of.
std::map<std::string, Json> EightPlanets::Items() const {
  // The keys here are those under which Furnish later looks for the ids in its shelf: "tomato" and
  // "star" as much as the planets.
  std::map<std::string, Json> items;
  for (const std::string name : {"mars", "jupiter", "neptune", "tomato", "star"}) {
    items[name] = {{"v", 1},
                   {"name", words_.value("i." + name, Json::object())},
                   {"description", words_.value("i." + name + ".d", Json::object())},
                   {"tags", Json::array()},
                   {"properties", Json::array()}};
    // A star has nothing to find out, so it goes without the clue that the other four give.
    if (name == "star") continue;
    items[name]["clue"] = Clue("i." + name, "i." + name, "i." + name + ".d");  // for who looks closely
    items[name]["clueWhen"] = "look";
  }
  return items;
}

// The thief's note, and a book that knows what all cards say: nobody who lacks one gets stuck.
std::map<std::string, Json> EightPlanets::Sheets() const {
  const auto words = [this](const std::string& id) { return words_.value(id, Json::object()); };
  SeedSheet note(words("d.note.t")), book(words("d.book.t"));
  note.Add("heading", words("d.note.t")).Add("text", words("d.note"));
  for (const std::string page : {"d.book.1", "d.book.2", "d.book.3"}) {
    // Breaks stand between pages: one before the first would leave an empty page at the front.
    if (page != "d.book.1") book.Add("pagebreak");
    book.Add("heading", words(page + ".t")).Add("text", words(page));
  }
  return {{"note", note.Saved()}, {"book", book.Saved()}};
}

// Both ids have to be in `sheets`: at() throws std::out_of_range for a missing one, unlike the
// lookup of characters, which goes on with an empty id.
void EightPlanets::Boards(SeedScene& scene, const Library& sheets) {
  scene.Shape("cube", "A note", {-2.95, 1.75, -4.44, 0}, {0.5, 0.71, 0.02}, "#F4EFE4",
              SeedSheet::Board(sheets.at("note")));
  scene.Shape("cube", "The sky book", {-5.92, 1.6, -2.1, 90}, {0.8, 1.13, 0.04}, "#2B3F63",
              SeedSheet::Board(sheets.at("book")));
}

// Holding one and having a goal of one go together: the first right thing completes the spot, and
// that is what LostBall's script waits for. `otherwise` is the key of the words for a wrong thing,
// not the words themselves.
Json EightPlanets::Takes(const std::string& item, const char* otherwise) const {
  return {{"accepts", {{"types", {item}}, {"tags", Json::array()}}},
          {"wrong", {{"do", "refuse"}, {"message", words_.value(otherwise, Json::object())}}},
          {"holds", 1},
          {"goal", 1},
          {"after", "stay"}};
}

std::map<std::string, Json> EightPlanets::Cast(SeedFiles& files) const {
  const auto words = [this](const std::string& id) { return words_.value(id, Json::object()); };
  // The short name leads to all the words: "ada" gives "c.ada", "c.ada.role" and phrases such as
  // "p.ada.up". The order of the phrases matters, since the first two are treated differently.
  const auto make = [&](const std::string& who, int look, double height, std::initializer_list<const char*> phrases) {
    SeedCharacter made(files, words("c." + who), look, height);
    made.definition["role"] = words("c." + who + ".role");
    int number = 0;  // the first two are for whoever comes near
    for (const char* phrase : phrases) {
      const std::string id = "p." + who + "." + phrase;
      // For Ada "up" and "time" get "near", and "back" and the rest get no occasion. For Vera the
      // test stops before number++, so none of hers is said by itself to who comes near.
      made.AddPhrase(id, who != "vera" && number++ < 2 ? "near" : "", words(id));
    }
    if (who != "vera") made.Greets("near", 45);
    return made;
  };
  SeedCharacter ada = make("ada", 8, 1.86, {"up", "time", "back", "quiz", "sky"});
  SeedCharacter hugo = make("hugo", 4, 1.8, {"none", "lost", "found"});
  SeedCharacter vera = make("vera", 12, 1.6, {"open", "talk", "move", "thanks"});
  vera.definition["body"]["nameTag"] = false;
  // No points are given yet, since they belong to a scene: Characters makes them and hands them to
  // the Hugo who is placed there.
  hugo.Strolls({});
  // Index 1 is "lost", the second phrase in Hugo's list above. Whoever reorders that list has to
  // move this as well, or the clue hangs on another phrase.
  hugo.definition["phrases"][1]["clue"] = Clue("p.hugo.lost", "c.hugo", "p.hugo.lost");
  return {{"ada", ada.definition}, {"hugo", hugo.definition}, {"vera", vera.definition}};
}

// Ada lets everybody count for themselves. Hugo lies, and all vote on where. Vera tells why no model tells the truth.
std::map<std::string, Json> EightPlanets::Talks() const {
  const auto words = [this](const std::string& id) { return words_.value(id, Json::object()); };
  SeedDialogue ada(words, "c.ada", "each_own");
  // Stage is 1 from the start of the page, so who comes once it is higher hears "a.late" and is
  // done. Otherwise Ada asks how many planets are left: eight less three lost ones is five, which
  // carries the 10. Eight and six carry 0 and lead back to the question. At the end "people"
  // decides between a line for one player and one for several.
  ada.If("begin", "stage", ">", "1", "a.late", "a.count")
      .Line("a.late", "late", "happy")
      .End("late", "late")
      .Line("a.count", "ask", "neutral", "anim:point")
      .Choice(
          "ask",
          {{"a.r8", "a.eight", 0, "e.observe"}, {"a.r6", "a.six", 0, "e.observe"}, {"a.r5", "a.five", 10, "e.observe"}})
      .Line("a.eight", "ask")
      .Line("a.six", "ask", "thinking")
      .Line("a.five", "alone", "surprised", "anim:thumbs_up")
      .If("alone", "people", "=", "1", "a.alone", "a.cards")
      .Line("a.alone", "counted")
      .Line("a.cards", "counted")
      .End("counted", "counted", "success");

  SeedDialogue hugo(words, "c.hugo", "vote");
  // Mercury at once carries 10 and ends in "first". After a wrong answer the next question leaves
  // that answer out, and both ways on end in "later" without the 10: Mercury by "h.caught#2", a
  // second mistake by "h.gives". The nodes with #2 exist because a line has one successor, and
  // "h.caught" already leads to the other ending.
  hugo.Line("h.one", "h.moon")
      .Line("h.moon", "h.mercury")
      .Line("h.mercury", "h.venus")
      .Line("h.venus", "h.ask")
      .Line("h.ask", "ask", "annoyed")
      .Choice("ask", {{"h.r.moon", "h.no.moon"}, {"h.r.mercury", "h.caught", 10}, {"h.r.venus", "h.no.venus"}})
      .Line("h.caught", "h.ladder", "surprised")
      .Line("h.ladder", "first", "thinking")
      .End("first", "first", "success")
      .Line("h.no.moon", "ask2")
      .Choice("ask2", {{"h.r.mercury", "h.caught#2"}, {"h.r.venus", "h.gives"}})
      .Line("h.no.venus", "ask3")
      .Choice("ask3", {{"h.r.moon", "h.gives"}, {"h.r.mercury", "h.caught#2"}})
      .Line("h.caught#2", "h.ladder#2", "surprised")
      .Line("h.gives", "h.ladder#2")
      .Line("h.ladder#2", "later", "thinking")
      .End("later", "later");

  SeedDialogue vera(words, "c.vera", "vote");
  // No answer is wrong here: both branches of "ask" meet in "v.hands", and both of "then" in
  // "v.choose", so each vote reaches the same successful end.
  vera.Line("v.one", "ask", "happy")
      .Choice("ask", {{"v.r.steal", "v.steal"}, {"v.r.there", "v.there"}})
      .Line("v.steal", "v.hands", "annoyed")
      .Line("v.there", "v.hands", "happy")
      .Line("v.hands", "v.orange")
      .Line("v.orange", "then")
      .Choice("then", {{"v.r.bigger", "v.bigger"}, {"v.r.lie", "v.lie"}})
      .Line("v.bigger", "v.choose", "happy")
      .Line("v.lie", "v.choose", "thinking")
      .Line("v.choose", "choose")
      .End("choose", "choose", "success");
  return {{"ada", ada.Header()}, {"hugo", hugo.Header()}, {"vera", vera.Header()}};
}

// Ada runs the place, Hugo waters the garden, and up on the gallery sits somebody whom nobody knows.
void EightPlanets::Characters(SeedScene& scene, const Library& cast, const std::string& tomato) {
  // Someone missing in the library gets an empty id and is placed all the same, so the ids that
  // later steps need still exist.
  const auto id = [&](const char* who) {
    const auto found = cast.find(who);
    return found == cast.end() ? std::string() : found->second;
  };
  Json walks = Json::array();
  int number = 0;
  // The second point is where Hugo is placed below, so his walk starts on its own path.
  for (const SeedSpot spot : {SeedSpot{-3.9, 0, 6.7, 0}, {-0.4, 0, 6.7, 0}, {1.3, 0, 6.5, 90}})
    walks.push_back(scene.Point("Garden " + std::to_string(++number), spot));
  middle_ = scene.Point("Under the model", {1.05, 0, 1.2, 180});
  ada_ = scene.Character(id("ada"), Say("c.ada"), {4.25, 0, -0.42, -82});
  // Hugo himself is a place for the tomato: he takes that one thing and answers others with
  // "i.wrong.hugo". His id has to be known before Tasks, whose guide points to him.
  hugo_ = scene.Character(id("hugo"), Say("c.hugo"), {-0.4, 0, 6.7, 0},
                          {{"idle", SeedCharacter::StrollsBetween(walks, "near", 45)}},
                          {{"dropSpot", Takes(tomato, "i.wrong.hugo")}});
  // Her height of 2.55 is that of the zone on the gallery which Places makes, and she sits within
  // it; change both together.
  vera_ = scene.Character(id("vera"), Say("c.vera"), {4.05, 2.55, -2.72, -45}, {{"pose", "anim:sit_listen"}});
}

// The order of the calls is part of the work. Tasks reads hugo_, loft_, stars_ and lost_, so
// Characters, Places, Stars and the three LostBall calls come before it. Lead and Reward come
// last, when the things they may speak of have been placed.
SeedPage EightPlanets::Furnish(SeedScene& scene, const Shelf& shelf) {
  SeedPage page("planets", "Planets on the loose");
  for (const char* number : {"stage", "done", "clock", "found", "people"}) page.Number(number);
  // The players are counted anew at each event instead of adding or taking one, so the number
  // can't drift. Ada's talk reads it to see whether somebody plays alone.
  const auto count = [&](Json when) {
    page.When(std::move(when), {page.Block("variables_set_variable",
                                           {{"variable", "people"}, {"value", page.Block("reporter_player_count")}})});
  };
  count(page.Block("events_when_page_starts"));
  for (const char* action : {"Joins", "Leaves"}) count(page.Block("events_player_joins_leaves", {{"action", action}}));
  scene.Arrival({-2.6, 0, 0.3, 95});  // with a glimpse of the gallery beside the list of tasks

  // In a row before the windows, the first on the left.
  double along = 5.5;
  for (const Planet& planet : planets_) {
    // The x of a sign is that of its planet in the row: Mars, the fourth, gets 5.5 - 3 * 0.95 =
    // 2.65, where its stand is put as well. Sides goes through the same row, so start and spacing
    // must stay equal in both.
    signs_.push_back(scene.Sign(Say("s." + std::string(planet.id)), {along, 1.5, 4.35, 0}, "0.7"));
    along -= 0.95;
  }
  // The pea is the sun at the scale of the garden: 0.8 / 0.0074 is about 108, as many sun widths
  // as lie between sun and Earth. Its underside, at -0.1737, rests just above the top of the plate
  // at -0.174.
  scene.Shape("sphere", Say("pea"), {-3, -0.17, Sun}, Ball(0.0074), "#F5C542");
  scene.Shape("cube", Say("plate"), {-3, -0.177, Sun}, {0.12, 0.006, 0.12}, "#FFFFFF",
              {{"info", Card()}, {"inspect", Json::object()}});  // only from near does one see what lies there
  // Signs count the steps along the way: the last stands at 8.95 + 0.8 * 30 = 32.95, just before
  // Neptune.
  for (int steps : {1, 10, 20, 30}) {
    scene.Sign(Say("s.step" + std::to_string(steps)), {-3.6, 0.4, Sun + Step * steps, 0}, "0.7");
  }
  Sides(scene);
  Places(scene);
  Controls(scene);
  Boards(scene, shelf.sheets);
  Characters(scene, shelf.cast, shelf.items.at("tomato"));
  // Mars, Jupiter, Neptune: Tasks pairs its titles and hints with lost_ by position, so these
  // three calls must keep this order.
  LostBall(scene, page, shelf.items, "mars", {-3, -0.3, 10.17}, {2.65, 0, 4.1}, 0.12, {1.83, 2.8, 0.26});
  LostBall(scene, page, shelf.items, "jupiter", {-3, -0.24, 13.11}, {1.7, 0, 4.1}, 0.24, {0.44, 2.8, 0.25});
  LostBall(scene, page, shelf.items, "neptune", {-3.68, 0.17, 33.05}, {-0.75, 0, 4.1}, 0.15, {0.25, 3.05, -0.62});
  scene.Shape("sphere", Say("i.tomato"), {0.35, 0.06, 8.3}, Ball(0.12), "#D8432A",
              {{"item", {{"type", shelf.items.at("tomato")}}}});
  Stars(scene, shelf.items.at("star"));
  Tasks(scene, shelf.talks);
  Films(scene);
  // Films has to have run: operator[] on the map would put in an empty id for "f.open" instead of
  // failing. Stage 1 is what lets Ada ask her question.
  page.When(
      page.Block("events_when_page_starts"),
      {page.Block("present_cutscene", {{"cutscene", films_["f.open"]}, {"audience", "All users connected"}}),
       AllowUse(page, lock_, false), page.Block("variables_set_variable", {{"variable", "stage"}, {"value", 1}})});
  Json players = Players();
  // Scoring is asked for only now, since it needs the lesson furnished.
  players["scoring"] = Scoring(shelf.talks);
  // Words 500 below the floor aren't there to be read: they carry settings that have no place of
  // their own in the scene. Tasks, stars and zones use the same kind of carrier.
  scene.Words("Roles and teams", "38", {0, -500, 0}, {{"players", players}});
  scene.Words("Cards and lines", "38", {0, -500, 0}, {{"presentation", Pieces()}});
  Lead(page, shelf.talks, shelf.finalRound);
  Reward(page, shelf.talks, shelf.sheets);
  return page;
}

// People choose a role. Each has a tool that the others lack, so that they need each other.
Json EightPlanets::Players() const {
  const struct {
    const char *id, *colour, *tool, *wears, *clue;
  } roles[]{{"r.lookout", "#F0B548", "scanner", "cap", "k.looks"},
            {"r.pilot", "#22D3EE", "calculator", "headset", "k.scale"},
            {"r.owl", "#A78BFA", "camera", "lanyard", "k.night"}};
  const auto words = [this](const std::string& id) { return words_.value(id, Json::object()); };
  Json players{{"roles", Json::array()}, {"teams", Json::array()}, {"kit", Kit()}};
  // The names are bound by position, so they have to follow the order of the struct's members.
  // Each role gets the notebook plus its one tool, and the key "r.owl" also leads to "r.owl.line"
  // and "r.owl.brief".
  for (const auto& [id, colour, tool, wears, clue] : roles) {
    const std::string name = id;
    players["roles"].push_back(
        {{"id", id},
         {"name", words(name)},
         {"color", colour},
         {"desc", words(name + ".line")},
         {"outfit", {{"accessories", {wears}}}},
         {"can", {{"tools", {"notebook", tool}}}},
         {"does",
          {{"briefing", {{"kind", "card"}, {"title", words(name)}, {"text", words(name + ".brief")}}},
           {"clues", {clue}}}}});
  }
  players["teams"].push_back({{"id", "team.red"}, {"name", words("team.red")}, {"color", "#D0455F"}});
  players["teams"].push_back({{"id", "team.blue"}, {"name", words("team.blue")}, {"color", "#3F6FD8"}});
  players["assign"] = {{"roles", "choose"}, {"teams", "auto"}, {"timeout", 30}, {"hosts", "same"}};
  return players;
}

Json EightPlanets::Pieces() const {
  const auto words = [this](const std::string& id) { return words_.value(id, Json::object()); };
  const struct {
    const char *id, *title;
    double seconds;
  } cards[]{{"f.open", "f.open.title", 5}, {"f.eight", "f.eight", 4}, {"f.next", "f.next", 6}};
  Json pieces{{"cards", Json::array()}, {"lines", Json::array()}};
  // The title has a key of its own because it differs: "f.open" takes "f.open.title", while
  // "f.eight" is itself the key of its title. The lines above and below it come from ".over" and
  // ".sub".
  for (const auto& [card, title, seconds] : cards) {
    const std::string id = card;
    pieces["cards"].push_back({{"id", id},
                               {"style", id == "f.eight" ? "lower" : "chapter"},
                               {"over", words(id + ".over")},
                               {"title", words(title)},
                               {"sub", words(id + ".sub")},
                               {"seconds", seconds}});
  }
  // Each id is both the name by which a line is called and the key of its words, so renaming one
  // means renaming it in the words too.
  for (const char* line :
       {"n.1", "n.2", "n.3", "f.d1", "f.d2", "f.d3", "f.d4", "f.d5", "f.d6", "f.d7", "f.s1", "f.s2", "f.s3", "f.b1"})
    pieces["lines"].push_back({{"id", line}, {"text", words(line)}, {"subtitles", "always"}});
  return pieces;
}

// Whoever finds it carries it home.
void EightPlanets::LostBall(SeedScene& scene, SeedPage& page, const Library& items, const std::string& planet,
                            SeedSpot lies, SeedSpot stand, double size, SeedSpot hangs) {
  constexpr double High = 0.62;
  // A shape is placed by its middle, so half the height puts the block on the floor. Of `stand`
  // only x and z are used.
  const SeedSpot stands{stand.x, High / 2, stand.z};
  const SeedScene::Size block{0.3, High, 0.3};
  const std::string& item = items.at(planet);
  // `planet` must be an id from planets_, as the result is read without a test for the end. The
  // comparison is with a std::string, so it is by text and not by pointer.
  const char* colour = std::ranges::find(planets_, planet, &Planet::id)->colour;
  const std::string home =
      scene.Shape("cube", Say("m." + planet), stands, block, "#FAF7F1", {{"dropSpot", Takes(item, "i.wrong")}});
  const std::string placed =
      scene.Shape("sphere", Say("i." + planet), lies, Ball(size), colour, {{"item", {{"type", item}}}});
  // Tasks later needs the type of the thing for its guide and the stand for its condition.
  lost_.push_back({item, placed, home});
  // If nobody brings it in time it stands on a plain block, which counts nothing; at last all hang again.
  stood_.push_back(scene.Shape("cube", Say("m." + planet), stands, block, "#FAF7F1"));
  // Hides what was made just before, so it has to follow the shape at once; another shape in
  // between would vanish instead.
  scene.HideLast();
  // stood_ thus gets two ids for each planet, block and ball, and hung_ gets one. On the block the
  // ball's middle lies half its size above the top: for Mars 0.62 + 0.06 = 0.68.
  for (const auto& [list, spot] : {std::pair{&stood_, SeedSpot{stand.x, High + size / 2, stand.z}}, {&hung_, hangs}}) {
    list->push_back(scene.Shape("sphere", Say("m." + planet), spot, Ball(size), colour));
    scene.HideLast();
  }
  // The count goes up before it is compared, so the third planet brought home sets "done" to 1.
  // The 3 has to match the number of LostBall calls in Furnish. The plain block isn't a spot and
  // never gets here.
  page.When(page.Block("trigger_spot_complete", {{"spot", home}}),
            {page.Block("variables_change_variable", {{"variable", "found"}, {"amount", "1"}}),
             page.Block("control_if",
                        {{"condition", page.Block("operators_equal", {{"left", page.Value("found")}, {"right", 3}})}},
                        {page.Block("variables_set_variable", {{"variable", "done"}, {"value", 1}})})});
}

// For who likes to look up.
void EightPlanets::Stars(SeedScene& scene, const std::string& star) {
  Json find = Json::array();
  for (const SeedSpot spot : {SeedSpot{-4.9, 2.4, -1.5},
                              {-0.4, 3, -4.2},
                              {5.3, 2.2, 1.5},
                              {4.2, 4, -3.2},
                              {-4.6, 1.3, 6.9},
                              {1.3, 2.6, 8.6},
                              {-3.4, 1.8, 20}}) {
    // The hunt's scope is the team, and both teams look for the same seven stars: hence the
    // endless supply. Each id goes into the list, so every star has to be found once.
    const std::string id = scene.Shape("sphere", Say("i.star"), spot, Ball(0.09), "#F5C542",
                                       {{"item", {{"type", star}, {"supply", "endless"}, {"take", "asked"}}}});
    find.push_back({{"placed", id}, {"tag", ""}, {"count", 1}});
  }
  stars_ = scene.Words(Say("h.stars"), "38", {0, -500, 0},
                       {{"hunt",
                         {{"name", Say("h.stars")},
                          {"title", words_.value("h.stars", Json::object())},
                          {"find", find},
                          {"scope", "team"},
                          {"means", "click"},
                          {"hintAfter", 120}}}});
}

Json EightPlanets::Task(const std::string& id, Json done, int hintAfter) const {
  const auto words = [this](const std::string& text) { return words_.value(text, Json::object()); };
  Json task{{"id", id}, {"title", words(id)}, {"detail", words(id + ".d")}, {"done", std::move(done)}};
  // Without a time for the hint there is neither hint nor guide. Who sets the guide's target
  // afterwards should therefore pass a time above 0, or the guide consists of a target alone.
  if (hintAfter > 0) {
    task["hint"] = {{"after", hintAfter}, {"text", words(id + ".h")}};
    task["guide"] = {{"aids", {"arrow", "line"}}, {"when", "hint"}, {"after", hintAfter}};
  }
  return task;
}

// What one person does counts for all: whoever comes late sees the task of now.
void EightPlanets::Tasks(SeedScene& scene, const Library& talks) {
  const auto talked = [&](const char* name) {
    const auto talk = talks.find(name);
    return Json{{"kind", "dialogue"}, {"target", talk == talks.end() ? "" : talk->second}};
  };
  // Puts a list of tasks into the scene and gives back its id. Both lists have the scope "room";
  // they differ in how they show and in what starts them.
  const auto list = [&](const char* id, const char* show, const char* starts, Json tasks) {
    return scene.Words(Say(id), "38", {0, -500, 0},
                       {{"objectives",
                         {{"name", Say(id)},
                          {"title", words_.value(id, Json::object())},
                          {"show", show},
                          {"scope", "room"},
                          {"starts", starts},
                          {"ending", "none"},
                          {"tasks", std::move(tasks)}}}});
  };
  Json loose = Json::array({Task("t.ada", talked("ada"))});
  const std::pair<const char*, int> planets[]{{"t.mars", 90}, {"t.jupiter", 120}, {"t.neptune", 150}};
  // Goes by position through lost_ and planets[], so there must be no more lost balls than entries
  // here: a fourth would read past the end.
  for (size_t i = 0; i < lost_.size(); ++i) {
    const auto& [id, hintAfter] = planets[i];
    Json task = Task(id, {{"kind", "put"}, {"target", lost_[i].stand}}, hintAfter);
    task["guide"]["target"] = "item:" + lost_[i].item;  // first one has to find it
    loose.push_back(std::move(task));
  }
  loose.push_back(Task("t.stars", {{"kind", "hunt"}, {"target", stars_}, {"count", 0}}));
  // The stars are an extra: the list can be finished without them.
  loose.back()["optional"] = true;
  looseTasks_ = list("l.loose", "checklist", "room", std::move(loose));
  Json hugo = Task("t.hugo", talked("hugo"), 30);
  hugo["guide"]["target"] = "char:" + hugo_;  // he strolls, and only a script starts their talk
  // This list waits for a script and shows one task at a time, so its order is that of the story:
  // find Hugo, climb the stairs, talk to Vera, take a stand, play the quiz. The last two have no
  // condition in the scene; a script has to mark them as done.
  truthTasks_ = list(
      "l.truth", "oneAtATime", "script",
      {std::move(hugo), Task("t.stairs", {{"kind", "reach"}, {"target", "zone:" + loft_}}, 45),
       Task("t.vera", talked("vera")), Task("t.stand", {{"kind", "script"}}), Task("t.quiz", {{"kind", "script"}})});
}

// Sizes or distances: no small model can show both. People vote with their feet, and what most want appears.
void EightPlanets::Sides(SeedScene& scene) {
  // The argument is made before the body runs, so HideLast meets the very shape whose id is
  // passed. Wrap the call that makes it, not an id from earlier.
  auto hidden = [&scene](std::string id) {
    scene.HideLast();
    return id;
  };
  double along = 5.5;
  for (const Planet& planet : planets_) {
    sizes_.push_back(hidden(scene.Shape("sphere", Say("m." + std::string(planet.id)), {along, 2.4, 3.95},
                                        Ball(planet.size), planet.colour)));
    along -= 0.95;
  }
  // The sun makes sizes_ one longer than distances_: nine against eight. Its lowest point is 4 -
  // 8.73 / 2 = -0.365, about the height of the garden's ground.
  sizes_.push_back(hidden(scene.Shape("sphere", Say("sun"), {9.5, 4, 21}, Ball(8.73), "#F5C542")));
  // Distances from the sun, with the Earth's as 1, one for each entry of planets_ in the same
  // order.
  const double steps[] = {0.39, 0.72, 1, 1.52, 5.2, 9.57, 19.16, 30.17};
  for (size_t i = 0; i < planets_.size(); ++i) {
    // Near the sun the signs stand close, Mercury and Venus only 0.8 * 0.33 = 0.26 apart, so every
    // other one is raised from 0.25 to 0.55 to keep both readable.
    distances_.push_back(hidden(scene.Sign(Say("m." + std::string(planets_[i].id)),
                                           {-2.6, i % 2 ? 0.55 : 0.25, Sun + Step * steps[i], 0}, "0.7")));
  }
  // Each side gets its own voice group, by the order of the calls below: 2 for the distances, 3
  // for the sizes. Both zones are off until something turns them on.
  int group = 2;
  const auto side = [&](const char* id, double x) {
    return Zone(scene, id, {x, 0, 0.5}, {{"size", {5, 7.8, 2.4}}},
                {{"on", false},
                 {"shown", "outline"},
                 {"effects", {{"voice", {{"on", true}, {"group", group++}}}, {"message", Greeting(id)}}}});
  };
  forDistances_ = side("z.dist", -3.4);
  forSizes_ = side("z.size", 3.4);
  Screens(scene);
}

Json EightPlanets::Greeting(const std::string& zone) const {
  return {{"on", true},
          {"title", words_.value(zone, Json::object())},
          {"line", words_.value(zone + ".line", Json::object())}};
}

// The name and shape given here replace any that `more` brings. The answer is the id of the
// carrying words, which Tasks uses as "zone:" and that id.
std::string EightPlanets::Zone(SeedScene& scene, const char* id, SeedSpot spot, Json shape, Json more) const {
  more["name"] = Say(id);
  more["shape"] = std::move(shape);
  return scene.Words(Say(id), "38", spot, {{"zone", std::move(more)}});
}

// The gallery is closed until all planets are back. At Neptune a bench looks back at a sun that one can't see.
void EightPlanets::Places(SeedScene& scene) {
  constexpr double Ground = -0.36, Top = 0.455;
  neptune_ = Zone(scene, "z.neptune", {-3, Ground, 33.1}, {{"kind", "cylinder"}, {"radius", 2.5}, {"height", 3}},
                  {{"effects", {{"message", Greeting("z.neptune")}}}});
  // Made before Tasks, where reaching this zone is what completes "t.stairs".
  loft_ = Zone(scene, "z.loft", {4.2, 2.55, -3.2}, {{"size", {3.6, 2.6, 2.4}}}, Json::object());
  stairs_ = scene.Words("Stairs", "38", {-1.6, 0, -3.96, 90},
                        {{"gate",
                          {{"name", "Stairs"},
                           {"kind", "barrier"},
                           {"size", {1.1, 1.6}},
                           {"admins", "same"},
                           {"message", words_.value("g.stairs", Json::object())}}}});
  // Places on a shape are measured in its own size, from its middle: 0.5 is the top, and 0.06 /
  // 0.455 adds six centimetres. That makes about 0.632, or 0.2875 in metres above the middle. The
  // 0.25 sideways likewise means 0.4 of the 1.6 long bench.
  const double hips = 0.5 + 0.06 / Top;  // in the measure of the bench
  // The middle lies at -0.36 + 0.2275, so the bench stands on the ground. The turn of 180 makes it
  // face back along the way.
  scene.Shape("cube", "Bench", {-3, Ground + Top / 2, 33.1, 180}, {1.6, Top, 0.42}, "#8A6B4E",
              {{"seat", {{"places", {{{"p", {-0.25, hips, 0}}}, {{"p", {0.25, hips, 0}}}}}}}});
}
