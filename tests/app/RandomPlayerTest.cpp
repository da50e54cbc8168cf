// Somebody presses, drags and types by chance, in all places and on all devices, while other things happen around them.
// Nothing of it may end the program, freeze it, or leave them stuck.
//
// `./test random 1000` plays so many games. Each step is printed before it is done. To do those of a game again, write
// their lines into a file, and leave out what isn't needed:
//
//   QUELT_STEPS=steps.txt build/bin/test-app --gtest_filter='*RandomPlayer*/7'
#include <ctime>
#include <fstream>
#include <iostream>

#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/characters/studio/CharactersSection.h"
#include "app/activity/dialogues/studio/DialoguesSection.h"
#include "app/activity/items/ItemsSection.h"
#include "app/activity/motions/MotionsSection.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/activity/present/studio/CutsceneEditor.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/studio/QuizzesSection.h"
#include "app/activity/results/NewSession.h"
#include "app/backend/access/ScenePermissionService.h"
#include "app/backend/session/UserData.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/panels/CreatorModal.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/lab/card/LabCard.h"
#include "app/lab/studio/LabStudio.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/network/Multiplayer.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Log.h"
#include "base/Text.h"
#include "base/data/Assets.h"
#include "engine/scene/Application.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Loop.h"
#include "tests/support/Patience.h"
#include "tests/support/app/AnyHand.h"
#include "tests/support/app/Ideas.h"
#include "tests/support/app/Learners.h"
#include "tests/support/app/OtherDevice.h"

using namespace Quelt::Creator;
using Quelt::UI::QueltPopup;

namespace {

// Plays one game for each test parameter, which seeds the chance and picks the device. Play takes
// its GameSteps from Next, or from a file that QUELT_STEPS names, and hands them to Do, which
// prints the step, finds its deed by name in the table, acts, lets frames pass and checks how long
// they took. What a step leaves open comes from its own chance number, so the printed line is
// enough to do it again. The test body must set player and hand before Play, and the first failure
// ends the game.
struct GameStep {
  std::string deed;
  uint32_t chance = 0;  // decides all that the step leaves open
  std::string on;       // a control, a thing or a place, if it needs one
};

// How long this program was at work for a frame, whatever else the machine had to do.
struct LongFrames final : Object {
  double longest = 0;  // seconds
  LongFrames() {
    Loop::Now().input.Listen(this, &LongFrames::Begin);
    Loop::Now().draw.Listen(this, &LongFrames::End);
  }

 private:
  // Processor time of the calling thread, so that time spent asleep or waiting for a turn doesn't
  // count. Begin and End must therefore run on the same thread.
  static double Worked() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) * 1e-9;
  }
  void Begin() { since_ = Worked(); }
  // Keeps the longest since somebody set it to zero, which Do does before each step.
  void End() { longest = std::max(longest, Worked() - since_); }
  double since_ = 0;
};

struct RandomPlayer : testing::TestWithParam<int> {
  // A step whose number is a multiple of StepsInPlace enters a place. With 90 and 45 these are
  // steps 0 and 45, so a full game sees two places.
  static constexpr int Steps = 90, StepsInPlace = 45;
  // Seconds; entering takes longer, and shows a cover. Where many programs run, each of them works more slowly, and
  // much more so while its memory is watched.
  static double Freeze() {
#if defined(__has_feature) && __has_feature(address_sanitizer)
    constexpr double Usual = 15;
#else
    constexpr double Usual = 1.5;
#endif
    // A crowd stretches the limit at most twofold: 1.5 s become 3 s at the most, and 15 s become
    // 30 s.
    return Usual * std::min(Patience::Crowd(), 2.0);
  }

  enum class On { Nothing, Control, Thing };
  // One kind of step. The name is what gets printed and looked up again, so renaming one makes
  // step files kept earlier fail, and it must not contain the bar that separates the parts of a
  // line.
  struct Deed {
    const char* name;
    // Weights, not percentages: a deed is drawn in proportion to its share of the column's sum.
    // Zero means it isn't drawn in that state, as with "let go" while nothing is held or "drag"
    // while something is.
    int often, oftenWhileHeld;  // a control or thing is held
    On on;
    std::function<void(const GameStep&)> act;
  };

  // Points at a local of the test body, so it is good only while Play runs.
  Visitor* player = nullptr;
  std::optional<AnyHand> hand;
  std::optional<Learners> others;
  std::optional<OtherDevice> maker;  // the program of whoever made the space
  bool hasMaker = false;
  Ref<Node> used;  // what they have used or chosen last

  // Moves the hand onto the control as well as looking for it. False if it isn't there or has no
  // spot to press; the deeds then do nothing, which lets a shortened step file go on after its
  // controls have changed.
  bool Find(const GameStep& step) {
    Node* control = AnyHand::Named(AnyHand::Controls(), step.on);
    const std::optional<AnyHand::Spot> spot = control ? hand->SpotOf(*control) : std::nullopt;
    if (spot) hand->MoveTo(*spot);
    return spot.has_value();
  }
  void Strike(Key key) { player->stage.Press(key); }

  // ---- deeds of several steps
  void Edit() {
    // Presses the button itself instead of going through the hand, but only if the hand could
    // reach it. Without a reachable pencil nothing changes, so callers must ask IsEditing
    // afterwards.
    Node* pencil = AnyHand::Named(AnyHand::Controls(), "MainSceneUI/ToolRail/Edit");
    if (!pencil || !hand->SpotOf(*pencil)) return;
    pencil->Get<Button>()->Press();
    player->Run(1);
  }
  // Leaves the place before, goes in by the way its prefix tells, and tries to begin editing. An
  // ASSERT here leaves only this method; the game ends because Play then finds the failure.
  void Enter(const std::string& place) {
    // What belongs to the old place is let go first: the held control, the other learners and the
    // maker's program. The way home starts only after that.
    if (hand->Holds()) hand->Hold(false);
    others.reset();
    maker.reset();
    QueltPopup::Close();  // it may ask whether to end the program, and the way in says yes to all
    ASSERT_TRUE(player->In("HomeScene") || player->GoHome());
    const bool isIdea = place.starts_with("idea ");
    if (place.starts_with("world ")) {
      // Cuts off the six characters of "world ", so "world Escape" enters "Escape".
      ASSERT_TRUE(player->EnterReadyMade(place.substr(6)));
    } else {
      // An idea has no scene of its own: "idea shop" enters "Morning in the studio", and MakeIdea
      // below gets "shop".
      player->Row(player->FindScene(isIdea ? "Morning in the studio" : place)).startOnlineDirectly();
      ASSERT_TRUE(player->Arrive());
    }
    ASSERT_TRUE(player->Appear());
    // The maker joins only in a named scene, not in an idea or a ready-made world. The answer to
    // "enter" isn't awaited here; LetMaker looks for it later.
    if (hasMaker && !isIdea && !place.starts_with("world ")) {
      maker.emplace(Visitor::Service(), "mila", place);
      maker->Tell("enter");
    }
    player->Run(0.5);
    Edit();
    if (!isIdea || !QueltEditPresenter::IsEditing()) return;
    try {
      // If this throws halfway, what was made so far stays, and the game goes on with it.
      MakeIdea(*player, place.substr(5));
    } catch (const std::exception&) {  // a window lies over it
    }
    Edit();
  }
  // While editing, a thing with an edit target is selected. Otherwise the player is put before it
  // and uses it by key or by hand. Two independent parts of chance decide: 6 gives 6 % 4 = 2, a
  // heading of 180 degrees, and 6 / 4 % 2 = 1, the grip.
  void Use(const GameStep& step) {
    Node* thing = AnyHand::Named(AnyHand::Things(), step.on);
    const PlayerMovement* me = PlayerMovement::Instance();
    if (!thing || !me) return;
    used = thing;
    if (auto* target = QueltEditPresenter::IsEditing() ? thing->Get<QueltEditTarget>() : nullptr)
      return QueltEditPresenter::Ensure().Session().Select(target, Clock::RealTime());
    if (!PlayerMovement::MayWalk()) return;
    const float heading = static_cast<float>(step.chance % 4) * 90;
    // Steps back 1.1 from the thing against the direction of view, so the player faces it from
    // whichever of four sides was drawn. Height stays the player's own, since the thing may hang
    // or lie elsewhere.
    const Vector3 before = thing->position() - Quaternion::Around(Up, heading) * Forward * 1.1f;
    PlayerMovement::Stand({before.x, me->node().position().y, before.z}, heading);
    player->Run(0.5);
    if (!DeviceManager::IsHeadset()) return Strike(Key::E);
    hand->MoveTo({{}, thing->position()});
    hand->Grip(step.chance / 4 % 2);
    hand->Press();
  }
  // That which they have just used, or another.
  RuntimeMadeObject* Element(const GameStep& step) {
    // Three of four chance values stay with the thing used last, so that changes often hit what is
    // selected or open. With 8, 8 % 4 = 0 takes the one the step names.
    const Node* thing = used && step.chance % 4 ? used.Get() : AnyHand::Named(AnyHand::Things(), step.on);
    auto* element = thing ? thing->Get<RuntimeMadeObject>() : nullptr;
    // Null for the scene's environment and for what is already being deleted, as well as for a
    // thing that isn't an element. Callers must test it.
    return element && !element->isSceneEnvironment && !element->beingDeleted ? element : nullptr;
  }
  static void CloseWindow(uint32_t chance) {
    std::vector<CreatorModal*> open;
    // Gathers the windows that are shown and raises the closing of one, without pressing its
    // button. With none open nothing happens, which also keeps the remainder below from dividing
    // by zero.
    for (auto* guard : Scenes::Kept().top().AllBelow<CreatorModalGuard>(false)) {
      if (guard->modal && guard->modal->IsShown()) open.push_back(guard->modal.Get());
    }
    if (!open.empty()) open[chance % open.size()]->RaiseClosing();
  }
  static void ChangeRights() {  // they end, or are given back
    auto& rights = ScenePermissionService::Instance();
    const bool may = !rights.CanEditScene();
    // Ownership and both rights change together, to the opposite of what CanEditScene said before.
    // They must be set before OnPermissionsResolved, so that whoever reacts to it reads the new
    // values.
    UserData::Instance->isCurrentSceneOwner = rights.canEditScene = rights.canEditScenarios = may;
    rights.OnPermissionsResolved();
  }
  static void TryQuestion(uint32_t chance) {
    const auto& types = QuestionTypes::All();
    const std::string type(types[chance % types.size()]->Id());
    QuizDef quiz = QuizLibrary::Blank("Water", QuizDef::Graded, "en");
    // A type without an example file reads as empty text and falls back to a default item. That is
    // why the type is set afterwards, and the id is taken from the blank item this one replaces.
    QuizItem item = Record::Read<QuizItem>(Assets::Read("questions/" + type + ".json").value_or("")).OrDefault();
    item.id = quiz.items[0].id;
    item.type = type;
    quiz.items[0] = std::move(item);
    QueltQuizzes::Preview(quiz, "", "en");
  }
  // One's first document of a kind, a new one, or what the space has.
  template <class Section, class Library>
  static void OpenDocument(Library& library) {
    // Section has to be named by the caller, while Library follows from the argument. Without a
    // document of one's own it opens the library at that section.
    if (const auto mine = library.Mine(); !mine.empty())
      Section::OpenAny(mine.front().id);
    else
      QueltLibrary::Open(Section::Current().Id());
  }
  static void OpenStudio(uint32_t chance) {
    if (!QueltEditPresenter::IsEditing()) return;
    const auto films = QueltCutscene::Present();
    // The remainder picks the studio and the quotient the film. With 17, 17 % 8 = 1 means a film,
    // and 17 / 8 = 2 takes the third of three. Films have two of the eight cases; if there are
    // none, those two do nothing.
    switch (chance % 8) {
      case 0:
      case 1: return films.empty() ? void() : CutsceneEditor::Open(*films[chance / 8 % films.size()]);
      case 2: return OpenDocument<CharactersSection>(QueltCharacters::Library());
      case 3: return OpenDocument<DialoguesSection>(DialogueLibrary::Library());
      case 4: return OpenDocument<QuizzesSection>(QuizLibrary::Library());
      case 5: return OpenDocument<ItemsSection>(QueltItems::Library());
      case 6: return OpenDocument<MotionsSection>(QueltAnimations::Library());
      default: return Quelt::Interactables::LabStudio::Open();
    }
  }
  void Come() {
    // Brings somebody only if no one else is in the room. The room is read without a test, which
    // holds because Do leaves out the deeds around the player outside of one.
    if (Multiplayer::Client().room()->players.size() > 1 || !PlayerMovement::Instance()) return;
    others.emplace(*player);
    if (others->Come(1, "Zoé")) others->Appear(PlayerMovement::Instance()->node().position());
  }

  // It takes their program some seconds to come.
  void LetMaker(uint32_t chance) {
    // The next order goes out only after the last was answered, so orders don't pile up while the
    // other program is slow. The answer is printed to show in the log what the maker did.
    if (!hasMaker || !maker || !maker->Answered()) return;
    std::cout << "  " << maker->Answer() << std::endl;
    maker->Tell("trouble " + std::to_string(chance));
  }

  // The order matters: Do treats "the line drops" and what follows it as things that happen around
  // the player, and skips them outside a room. A deed of the player's own belongs above that
  // entry.
  const std::vector<Deed> deeds{
      {"press", 30, 8, On::Control, [this](auto& step) { Find(step) ? hand->Press() : void(); }},
      {"press twice", 4, 1, On::Control, [this](auto& step) { Find(step) ? hand->Press(2) : void(); }},
      {"drag", 12, 0, On::Control,
       [this](auto& step) {
         // The path of the drag comes from a generator seeded with the step's chance, so the same
         // step slips the same way again.
         if (!Find(step)) return;
         hand->Hold(true);
         hand->Slip(Random(step.chance));
         hand->Hold(false);
       }},
      {"grab", 10, 4, On::Control, [this](auto& step) { Find(step) ? hand->Hold(true) : void(); }},
      {"move", 4, 30, On::Nothing, [this](auto& step) { hand->Slip(Random(step.chance)); }},
      {"let go", 0, 12, On::Nothing, [this](auto&) { hand->Hold(false); }},
      {"scroll", 3, 0, On::Control,
       [this](auto& step) {
         if (Find(step) && !DeviceManager::IsHeadset()) player->stage.Scroll(step.chance % 2 ? 3 : -3);
       }},
      {"use", 14, 0, On::Thing, [this](auto& step) { Use(step); }},
      {"type", 6, 5, On::Nothing,
       [this](auto& step) {
         // Input that fields may stumble over: an accent with a decimal comma, a negative zero, a
         // number too large for 64 bits, markup with placeholders, characters beyond the basic
         // plane, and a line break with a quote.
         static const std::vector<std::string> texts =
             Text::Split("é1,5 a|-0|99999999999999999999|<b>%s{0}</b>|😀 ا|\n\"", "|");
         player->stage.Type(texts[step.chance % texts.size()]);
       }},
      {"strike", 10, 14, On::Nothing,
       [this](auto& step) {
         // Escape stands here twice, so it comes in 2 of 14 cases.
         static constexpr Key keys[]{Key::Escape, Key::Escape, Key::Enter, Key::Tab,   Key::Delete,
                                     Key::Space,  Key::F5,     Key::E,     Key::M,     Key::C,
                                     Key::Up,     Key::Down,   Key::Left,  Key::Digit1};
         Strike(keys[step.chance % std::size(keys)]);
       }},
      {"strike with control", 4, 8, On::Nothing,
       [this](auto& step) {
         static constexpr Key keys[]{Key::Z, Key::Z, Key::Y, Key::N, Key::A, Key::C, Key::X, Key::V, Key::D, Key::S};
         player->stage.Press(Key::LeftControl, keys[step.chance % std::size(keys)]);
       }},
      {"walk", 3, 2, On::Nothing,
       [this](auto&) {
         // The key must be released again in the same step, or the player would walk on through
         // those that follow.
         player->stage.Hold(Key::W);
         player->Run(0.7);
         player->stage.Hold(Key::W, false);
       }},
      {"wait", 2, 2, On::Nothing, [this](auto&) { player->Run(2.5); }},
      {"open a studio", 5, 1, On::Nothing, [](auto& step) { OpenStudio(step.chance); }},
      {"leave", 1, 3, On::Nothing, [this](auto&) { EXPECT_TRUE(player->GoHome()); }},
      {"enter", 0, 0, On::Nothing, [this](auto& step) { Enter(step.on); }},
      // ---- what happens around them
      {"the line drops", 2, 3, On::Nothing, [](auto&) { Multiplayer::Client().line()->Break(); }},
      {"a session begins", 2, 4, On::Nothing,
       [](auto&) {
         if (QueltPlayers::MayHost()) NewSession::ForAll();
       }},
      {"a thing is deleted", 3, 8, On::Thing,
       [this](auto& step) {
         if (RuntimeMadeObject* element = Element(step)) element->OnClickDelete(true);
       }},
      {"a thing is changed", 2, 5, On::Thing,
       [this](auto& step) {  // it can no longer do what it could
         if (RuntimeMadeObject* element = Element(step)) element->SetElementBlob("{}");
       }},
      {"a window closes", 3, 14, On::Nothing, [](auto& step) { CloseWindow(step.chance); }},
      {"rights change", 2, 4, On::Nothing, [](auto&) { ChangeRights(); }},
      {"language changes", 2, 6, On::Nothing,
       [](auto& step) { Quelt::UI::QueltLoc::SetLanguage(step.chance % 2 ? "fr" : "en"); }},
      {"a film begins", 2, 5, On::Nothing,
       [](auto& step) {
         const auto films = QueltCutscene::Present();
         if (!films.empty()) CutscenePlayer::Play(films[step.chance % films.size()]->Id());
       }},
      {"a question is tried", 3, 1, On::Nothing, [](auto& step) { TryQuestion(step.chance); }},
      {"a notice comes", 1, 2, On::Nothing, [](auto&) { QueltPopup::Notify("News", "Somebody has said something."); }},
      {"somebody comes", 2, 0, On::Nothing, [this](auto&) { Come(); }},
      {"somebody goes", 1, 3, On::Nothing, [this](auto&) { others.reset(); }},
      {"a maker does something", 8, 12, On::Nothing, [this](auto& step) { LetMaker(step.chance); }},
  };

  // ---- the game
  GameStep Next(Random& chance, int number) const {
    // The prefixes "world " and "idea " are read by Enter, which cuts them off by their length.
    static const std::vector<std::string> places = Text::Split(
        "Morning in the studio|Light and reactions|What comes first|The eight planets|The film of the month|"
        "The old reception|world Studio|world Escape|world Museum|world Practical|world Laboratory|"
        "idea quizZone|idea safety|idea shop|idea story|idea teams",
        "|");
    const auto any = [&](size_t count) { return static_cast<size_t>(chance.Below(static_cast<int>(count))); };
    if (number % StepsInPlace == 0) return {"enter", 0, places[any(places.size())]};
    // A pointer to the member chooses which column of weights counts for both the sum and the
    // draw.
    const auto often = hand->Holds() ? &Deed::oftenWhileHeld : &Deed::often;
    int all = 0;
    for (const Deed& deed : deeds) all += deed.*often;
    const Deed* deed = deeds.data();
    // Walks down the weights until the rest fits into one. With nothing held, 35 passes "press"
    // (30, leaves 5) and "press twice" (4, leaves 1) and stops at "drag". A weight of zero is
    // passed over, and as the number is below the sum, the walk ends inside the table.
    for (int left = chance.Below(all); left >= deed->*often; ++deed) left -= deed->*often;
    GameStep step{deed->name, chance.Next() >> 8};
    if (deed->on == On::Nothing) return step;
    const bool isThing = deed->on == On::Thing;
    std::vector<Node*> choice = isThing ? AnyHand::Things() : AnyHand::Controls();
    chance.Shuffle(choice);
    std::map<const Canvas*, uint32_t> order;  // a small window is as likely as a large one
    // Each canvas gets a random rank from its first control; later ones of the same canvas don't
    // change it. The stable sort then brings canvases in that order and keeps the shuffle within
    // each. A window with 2 buttons beside one with 50 thus comes first about half the time,
    // instead of 2 times in 52.
    for (const Node* one : choice) order.try_emplace(isThing ? nullptr : Canvas::Of(*one), chance.Next());
    if (!isThing) std::ranges::stable_sort(choice, {}, [&](const Node* one) { return order[Canvas::Of(*one)]; });
    // Takes the first control the hand can reach. If there is none, the step keeps an empty name,
    // and its deed finds nothing to do.
    const auto found = std::ranges::find_if(choice, [&](Node* one) { return isThing || hand->SpotOf(*one); });
    if (found != choice.end()) step.on = AnyHand::PathOf(**found);
    return step;
  }

  // Whatever is open, there is a way out of it: Escape, or what says so.
  void CheckFree() {
    if (hand->Holds()) hand->Hold(false);
    player->Until([] { return CutscenePlayer::Watching().empty(); });
    const auto isFree = [] {
      return !QueltPopup::IsOpen() && !QueltMoveLock::Held() && !QueltEditPresenter::IsEditing();
    };
    // Up to ten tries, each followed by 0.6 s for windows to close. A control that leads out is
    // preferred, and Escape is struck when none can be reached.
    for (int i = 0; i < 10 && !isFree(); ++i) {
      Node* way = nullptr;
      for (Node* one : AnyHand::Controls()) {
        const std::string path = AnyHand::PathOf(*one);
        // Confirming and going home count from the start, Close and Back only from the fourth try,
        // so Escape has its chance first. If several match, the last one is pressed.
        const bool leads = one->name == "ConfirmButton" || path.ends_with("Footer/Home") ||
                           (i > 2 && (one->name == "Close" || one->name == "Back")) ||
                           (QueltEditPresenter::IsEditing() && path.ends_with("ToolRail/Edit"));
        if (leads && one->Get<Button>() && hand->SpotOf(*one)) way = one;
      }
      way ? way->Get<Button>()->Press() : Strike(Key::Escape);
      player->Run(0.6);
    }
    // Gathered before the last wait, so a failure lists what could be pressed when the tries had
    // run out.
    std::string offered;
    for (Node* one : AnyHand::Controls()) offered += hand->SpotOf(*one) ? AnyHand::PathOf(*one) + "\n" : "";
    EXPECT_TRUE(player->Until(isFree, 20)) << "Stuck. What one can press:\n" << offered;
  }

  void Do(const GameStep& step, LongFrames& frames) {
    std::cout << step.deed << '|' << step.chance << '|' << step.on << std::endl;
    // An unknown name, as from a mistyped step file, fails here and so ends the game.
    const auto deed = std::ranges::find(deeds, step.deed, &Deed::name);
    ASSERT_NE(deed, deeds.end());
    const bool isAround = deed >= std::ranges::find(deeds, std::string("the line drops"), &Deed::name);
    // Set back before the deed acts, because many deeds run frames themselves, and those count
    // too.
    frames.longest = 0;
    if (!isAround || Multiplayer::InRoom()) deed->act(step);
    // From 0 to 0.3 s: 200 / 64 = 3 gives 0.3 s, while numbers below 64 give none, so the next
    // deed follows at once.
    player->Run(0.1 * (step.chance / 64 % 4));
    const bool isOnTheWay = step.deed == "enter" || step.deed == "leave" || !player->In(Scenes::Active().name);
    EXPECT_TRUE(isOnTheWay || frames.longest < Freeze()) << "A frame took " << frames.longest << " s";
    // A deed may have asked the program to quit. The request is taken back so that the next step
    // still has a running program.
    Application::Now().quitting = false;
  }

  void Play() {
    // Makes the log part of the test. An answer of the service counts as a fault only with HTTP
    // 500, whatever its level; other lines count from Error upwards. A missing translation fails
    // at each level.
    Log::heard().Listen(Action<Log::Level, std::string_view>([](Log::Level level, std::string_view line) {
      const auto says = [&](std::string_view words) { return line.find(words) != line.npos; };
      const bool isAnswer = line.starts_with("[API_CONNECTION]");  // it may refuse, and some get lost with the line
      const bool isFault = isAnswer ? says("HTTP 500") : level >= Log::Level::Error;
      if (isFault || says("No translation")) ADD_FAILURE() << line;
    }));
    LongFrames frames;
    Random chance(static_cast<uint64_t>(GetParam()));
    if (const char* again = getenv("QUELT_STEPS")) {
      std::ifstream kept(again);
      // A line has the form Do prints, such as "press|200|" and a path. One with fewer than three
      // parts throws from at().
      for (std::string line; std::getline(kept, line) && !HasFailure();) {
        const std::vector<std::string> parts = Text::Split(line, "|");
        Do({parts.at(0), static_cast<uint32_t>(std::stoul(parts.at(1))), parts.at(2)}, frames);
      }
    } else {
      for (int number = 0; number < Steps && !HasFailure(); ++number) Do(Next(chance, number), frames);
    }
    // Games whose number is a multiple of 3 skip the way out and are torn down with windows, films
    // or a held control as they are.
    if (GetParam() % 3) CheckFree();  // else the program ends in the middle of it
    others.reset();
    maker.reset();
  }
};

TEST_P(RandomPlayer, IsNeverStuckAndEndsNothing) {
  // The remainder by 4 picks the device: 3 is a headset, 1 a phone, the rest a PC. Of games 1 to
  // 10, 3 and 7 wear a headset and 1, 5 and 9 hold a phone. A maker joins in 6 and 9; game 3 has
  // none, as the headset returns before that is decided.
  if (GetParam() % 4 == 3) {
    Wearer wearer;
    player = &wearer;
    hand.emplace(wearer);
    return Play();
  }
  const bool isPhone = GetParam() % 4 == 1;
  // Stands before the visitor, so the device is settled when the visitor's program starts, and it
  // lasts until Play is over.
  const OrderedDevice device(isPhone ? DeviceManager::MOBILE : DeviceManager::PC);
  Screen::Set(isPhone ? Vector2{1600, 720} : Vector2{1280, 720});
  hasMaker = GetParam() % 3 == 0;
  Visitor visitor(hasMaker ? "jonas" : "mila");
  if (!DeviceManager::Instance.Get()) Scenes::Kept().Add("Device").Add<DeviceManager>();
  player = &visitor;
  hand.emplace(visitor);
  Play();
}

// Games count from 1, but the suffix of a test's name counts from 0: by default /7 plays game 8.
// With QUELT_GAME set, the one game is /0.
std::vector<int> Games() {  // QUELT_GAME: that one alone
  if (const char* one = getenv("QUELT_GAME")) return {std::atoi(one)};
  std::vector<int> all(10);
  std::iota(all.begin(), all.end(), 1);
  return all;
}
INSTANTIATE_TEST_SUITE_P(Games, RandomPlayer, testing::ValuesIn(Games()));

}  // namespace
