/*
 * Opens nearly all that can lie over the room at the same time and collects a sentence for each
 * thing that is wrong: two pieces that overlap, one that leaves the screen, words that are cut, a
 * piece that hops about. Enter has to come first, as it builds the visitor, the laser and the
 * players that the rest works with. For each screen size and language, ShowAll fills a list of
 * pieces, Look and its neighbours examine them, first together and then two by two, and HideAll
 * closes them again. Findings go through Fault into one set, and a test passes when that set,
 * written out as text, is what it expects.
 */
#include <gtest/gtest.h>

#include <map>
#include <set>

#include "app/activity/kit/KitCalculator.h"
#include "app/classroom/boards/WhiteboardDesk.h"
#include "app/classroom/boards/WhiteboardToolbar.h"
#include "app/classroom/tours/QueltCoach.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/QueltStandingNotice.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/ScreenNews.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/interface/screen/VisualArea.h"
#include "app/lab/card/LabCard.h"
#include "app/links/agents/QueltMcpLink.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/room/PlayerNotificationManager.h"
#include "app/room/QueltToolsPanel.h"
#include "app/space/carrying/CarryTurnButtons.h"
#include "app/together/bot/ChatBotWindow.h"
#include "app/together/chat/ChatManager.h"
#include "app/together/invites/QueltInviteCard.h"
#include "app/worlds/practical/BenchBar.h"
#include "app/worlds/practical/BenchHand.h"
#include "app/worlds/practical/BenchThings.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/OrderedDevice.h"
#include "tests/support/app/PutLab.h"
#include "tests/support/app/Talks.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;
using Quelt::Creator::KitCalculator, Quelt::Creator::QueltDialogues, Quelt::Creator::DialogueRun;
using Quelt::Tutorial::QueltCoach;

namespace {

// Something that lies over the room while people play.
struct Piece {
  // Stands in the fault sentences and is the key by which WatchHops and
  // ExpectNothingCoveredAfterChanges find a piece again, so no two pieces of a list may share it.
  std::string name;
  Ref<Box> plate;
  Ref<Canvas> canvas;  // its own, if it has one: it is switched off with it
  // A round piece is measured without its corners. One that must be seen gives a fault if it is
  // switched on and yet hidden; the others may give way when room is short.
  bool isRound = false, mustBeSeen = false;

  // Without a canvas of its own, only the plate's node is switched, so that others on the same
  // canvas stay as they are.
  void Turn(bool on) const {
    if (canvas)
      canvas->SetEnabled(on);
    else
      plate->node().SetActive(on);
  }
  // Tells what Turn has set, not whether one can see the piece: a piece may be on and still have
  // given way to another. That is what IsSeen is for.
  bool IsOn() const { return canvas ? canvas->enabled() : plate->node().active(); }
  // Goes through all that can hide a plate: its node, its canvas, a quieted root, a box further up
  // that is offstage, a group that has faded, or a size of next to nothing. A plate that is gone
  // counts as not seen.
  bool IsSeen() const {
    const Canvas* on = plate ? Canvas::Of(plate->node()) : nullptr;
    if (!on || !plate->node().shown() || !on->enabled() || Quiet::Hides(on->Root())) return false;
    for (const Node* one = &plate->node(); one; one = one->parent()) {
      if (const Box* box = one->Get<Box>(); box && box->offstage()) return false;
    }
    return Group::Of(plate->node()).alpha > 0.3f && plate->width() > 1 && plate->height() > 1;
  }
  Rect Area() const {
    const Rect area = PixelArea(plate->node(), plate->rect());
    // A circle 100 wide loses 14.6 on each side, which leaves 70.8, about the square that fits
    // inside it. The inset comes from the width alone, so a round piece has to be as high as it is
    // wide. The others lose one pixel on each side, so that plates which merely touch don't count
    // as overlapping.
    const float in = isRound ? 0.146f * area.width : 1;  // the corners of a round one are air
    return {area.x + in, area.y + in, area.width - 2 * in, area.height - 2 * in};
  }
};

class ScreenTogether : public testing::Test {
 protected:
  // The assertion leaves only this method when it fails, so each test asks HasFatalFailure
  // afterwards and stops there. Without that, it would go on with a visitor who never arrived.
  void Enter(DeviceManager::device device) {
    device_.emplace(device);
    mila_.emplace();
    if (!DeviceManager::Instance.Get()) Scenes::Kept().Add("Device").Add<DeviceManager>();
    ASSERT_TRUE(mila_->EnterStudio() && mila_->Appear());
    // Kept because ShowAll opens the lab card for this very object.
    lab_ = PutLab("laser", PlayerMovement::Instance()->node().position() + Vector3{0.5f, 1, 1});
    auto& players = mila_->stage.Add("Players").Add<RuntimeMadeObject>();
    players.objectApiID = "0";
    players.SetElementBlob(R"({"players":{"kit":{"tools":["calculator"]}}})");
    mila_->Run(1);
  }

  // Also writes the beginning of the fault sentences, such as "1280 x 720 fr, ". A test that never
  // calls it gets sentences that begin with the stage alone.
  void Set(Vector2 size, QueltUiScale::Size letters, const std::string& language) {
    Screen::Set(size);
    QueltUiScale::Set(letters);
    QueltLoc::SetLanguage(language);
    where_ = std::to_string(static_cast<int>(size.x)) + " x " + std::to_string(static_cast<int>(size.y)) + " " +
             language + ", ";
  }

  // Looks at all pieces together first, then at each pair alone. The pairs matter because Look
  // passes over what is hidden: a piece that gives way in the crowd may still lie on another one
  // when only these two are open.
  void ExpectNothingCovered(Vector2 size, QueltUiScale::Size letters) {
    for (const std::string language : {"en", "fr"}) {
      Set(size, letters, language);
      mila_->Run(0.3);
      // On a phone the language also decides which large panel opens, so both runs are needed to
      // see them all there.
      ShowAll(language == "fr");
      Frames(40);
      Look("all");
      FindStrangers();
      WatchHops();
      // With 20 pieces these are 190 pairs. Each pair is taken once, since j starts behind i.
      for (size_t i = 0; i < pieces_.size(); ++i) {
        for (size_t j = i + 1; j < pieces_.size(); ++j) {
          for (size_t k = 0; k < pieces_.size(); ++k) {
            // Only pieces whose state differs are switched, so the one that stays from pair to
            // pair isn't closed and opened again.
            if (const bool on = k == i || k == j; pieces_[k].IsOn() != on) pieces_[k].Turn(on);
          }
          Frames(4);
          Look("two");
        }
      }
      // The stick is measured only after everything is closed, because its place counts only while
      // no panel is open.
      HideAll();
      WatchStick();
    }
  }

  // Somebody drags the window's edge, or chooses the other language, while all of it is open.
  void ExpectNothingCoveredAfterChanges(const std::vector<Vector2>& sizes) {
    Set(sizes[0], QueltUiScale::ForHeight(sizes[0].y), "en");
    mila_->Run(0.3);
    ShowAll(false);
    // Each step changes something: it began in English, so the first step goes to French at the
    // same size, the next back to English, and the one after that to another size and French at
    // once.
    for (const Vector2 size : sizes) {
      for (const char* language : {"fr", "en"}) {
        Set(size, QueltUiScale::ForHeight(size.y), language);
        mila_->Run(2);
        // These four plates are other objects after a change, so their pieces have to be pointed
        // at the new ones, or Look would find them gone. The names must be those that were given
        // to Add, since the result of the search is used unchecked.
        for (const auto& [name, plate] : {std::pair("Bench", "PracticalBar/Bar"),
                                          {"Invitation", "QueltInviteCard/Card"},
                                          {"Talk", "Conversation/Dialogue"},
                                          {"History", "DialogueHistory"}})
          std::ranges::find(pieces_, name, &Piece::name)->plate = mila_->stage.Shown(plate).Get<Box>();  // built anew
        Look("changed");
        WatchHops();
      }
    }
  }

  // What is drawn over the room without a place from `ScreenPieces` lies on something else one day.
  void FindStrangers() {
    for (const Canvas* canvas : Canvas::All()) {
      // Only whole overlay canvases are walked. Nested ones are reached through their root, and
      // quieted ones can't be seen.
      if (!canvas->isRoot() || canvas->kind() != Canvas::Kind::Overlay || Quiet::Hides(*canvas)) continue;
      for (const Graphic* drawn : canvas->node().AllBelow<Graphic>(false)) {
        const Node& node = drawn->node();
        // Colour and group count together: a colour of 0.2 in a group of 0.2 gives 0.04 and is
        // passed over as invisible.
        if (!drawn->ActiveAndEnabled() || drawn->color().a * Group::Of(node).alpha < 0.05f) continue;
        const Rect seen = SeenArea(node, VisualArea(*drawn));
        if (seen.width < 1 || seen.height < 1 || ScreenPieces::Has(node)) continue;
        // Climbs to the child right below the canvas and names that one. A panel of ten graphics
        // thus gives the same sentence ten times, which the set keeps once.
        const Node* top = &node;
        while (top->parent() && top->parent() != &canvas->node()) top = top->parent();
        Fault(canvas->node().name + "/" + top->name + " has no place from ScreenPieces", "all");
      }
    }
  }

  void Frames(int count) {
    for (int i = 0; i < count; ++i) mila_->stage.Frame();
  }

  // A set, so that a fault seen for several pairs at one size and language stands there once, and
  // in a fixed order that a test can compare as text.
  std::set<std::string> faults_;

  // Empty until WatchStick first runs. From then on each size and language is measured against it,
  // until a test resets it.
  std::optional<Vector2> stickAt_;

 private:
  // With ownCanvas, the root canvas is what Turn switches. Pass false where other things live on
  // the same canvas, as the cards do, or they would vanish with the piece.
  void Add(std::string name, Box& plate, bool ownCanvas = true) {
    pieces_.push_back({.name = std::move(name), .plate = plate});
    if (ownCanvas) pieces_.back().canvas = Ref<Canvas>(&Canvas::Of(plate.node())->Root());
  }

  // As a feature does, with words of which some are long.
  ScreenCard& AddCard(ScreenPlace place, const char* name, int rank, const std::string& title,
                      const std::string& line = "") {
    // The card is remembered twice: as a piece to look at, and in cards_, from which HideAll
    // destroys it. It is returned so that the caller can go on setting it up.
    ScreenCard& card = ScreenPlaces::Add(place, name, rank);
    Factory::Text(card.body(), "Title", TextRole::BodyStrong, "", title, Align::MiddleLeft);
    if (!line.empty()) Factory::Text(card.body(), "Line", TextRole::Body, "", line, Align::MiddleLeft);
    cards_.emplace_back(card);
    Add(name, *card.node().Get<Box>(), false);
    return card;
  }

  // Opens everything and adds a piece for each. What is opened here needs its counterpart in
  // HideAll, or it would still be there when the next language opens it again.
  void ShowAll(bool french) {
    const auto say = [&](const char* english, const char* words) { return std::string(french ? words : english); };
    const std::string words =
        say("We have fuel for one flight. Where shall we land, and who comes along?",
            "Nous avons du carburant pour un seul vol. Où allons-nous nous poser, et qui vient avec nous ?");
    // The talk comes before the rest, because ShowTalk has to click the history button, and
    // nothing else has been opened yet that might lie on it.
    ShowTalk(
        say("Somebody has to stay here, and watch the garden.", "Quelqu’un doit rester ici et surveiller le jardin."),
        words, say("On Mars, with all of you", "Sur Mars, avec vous tous"),
        say("I would rather stay in the garden", "Je préfère rester au jardin"));
    const std::string task = say("Bring Mars back to Ada", "Rapportez Mars à Ada");
    AddCard(ScreenPlace::Left, "Task", 0, task, say("She knows where it belongs.", "Elle sait où va chaque planète."))
        .FillWidth()
        .SetShort("flag", "2 / 5", task);
    AddCard(ScreenPlace::Left, "Zone", 10, say("You talk with the red team", "Vous parlez avec l’équipe rouge"))
        .SetShort("mic", "", say("Red team", "Équipe rouge"));
    AddCard(ScreenPlace::Right, "Hunt", 0, say("Hidden stars", "Étoiles cachées"), "3 / 8")
        .FillWidth()
        .SetShort("search", "3 / 8");
    AddCard(ScreenPlace::Right, "Gauge", 10, say("Oxygen", "Oxygène"), "72 %").FillWidth().SetShort("air", "72 %");
    AddCard(ScreenPlace::Scores, "Score", 0, say("Red team 340", "Équipe rouge 340"));
    AddCard(ScreenPlace::Bottom, "Keys", 10, say("E  give it to Ada    Q  bag", "E  le donner à Ada    Q  sac"));
    AddCard(ScreenPlace::Narration, "Subtitle", 0,
            say("Somewhere behind the hedge, somebody is laughing.", "Quelque part derrière la haie, quelqu’un rit."));
    Factory::Size(AddCard(ScreenPlace::Bag, "Bag", 0, "3"), 92, 92);
    // The last piece is the bag that was just added. It is as wide as it is high, which Area needs
    // for round ones.
    pieces_.back().isRound = true;
    AddCard(ScreenPlace::News, "News", 0, say("BADGE EARNED", "BADGE OBTENU"), say("Good listener", "Bonne oreille"));

    QueltStandingNotice::Raise(QueltStandingNotice::Muted, 0xE02B, QueltLoc::Get("admin.standing.muted"),
                               QueltLoc::Get("admin.standing.by", {"Jonas"}), ColorRole::Warning);
    Frames(1);
    Add("Muted", *mila_->stage.Find("QueltStandingNotice/Signs/Sign").Get<Box>());
    pieces_.back().mustBeSeen = true;
    (*Quelt::Mcp::QueltMcpLink::AgentActivity)(true, "Nirk");
    Add("Agent", *mila_->stage.Find("QueltMcpChipCanvas/Chip").Get<Box>());
    QueltToasts::Show(QueltLoc::Get("lab.toast.inUse", {"Inès"}), ToastKind::Info, 600);
    Frames(1);
    Add("Toast", *mila_->stage.Find("QueltToasts/Stack").Get<Box>());

    auto& notices = *QUELT::Notifications::PlayerNotificationManager::Instance;
    // Has to outlast the looks at all pairs. HideAll sets it to 0 so that the strip leaves.
    notices.showDuration = 600;
    notices.ShowLocal(QueltLoc::Get("lab.toast.inUse", {"Inès"}),
                      QUELT::Notifications::PlayerNotificationManager::Severity::Warn);
    Frames(20);
    // The container may hold inactive strips as well, so the first active one is taken. The search
    // is used unchecked: one has to be up by now, which is what the frames before are for.
    const auto& strips = mila_->stage.Find("[NotificationCanvas]/Container").children();
    Add("Notification", *(*std::ranges::find_if(strips, &Node::active))->Get<Box>());

    invitation_ = Quelt::Invites::QueltInviteCard::Make();
    Quelt::Social::Asked asked;
    asked.id = "sinv_1";
    asked.fromName = "Inès Marchand";
    asked.sceneId = 1;
    asked.sceneTitle = say("First aid in the garden", "Premiers secours au jardin");
    asked.message = say("We need a fourth person!", "Il nous manque une quatrième personne !");
    invitation_->Show(asked);
    Add("Invitation", *invitation_->node().Child("Card")->Get<Box>());
    ChatBotWindow& answers = ChatBotWindow::Make();
    answers.Show(ChatBotWindow::Shown::Messages);
    Add("Answers", *answers.node().Child("Card")->Get<Box>());

    const bool phone = DeviceManager::IsMobile();  // it has one such panel open at a time
    // The chat opens on screens narrower than 1600, the tools on wider ones. On a desktop 1920 and
    // 1600 show the tools and 1280 the chat; on a phone this happens in the French run only.
    if (!phone || french) OpenAtRail(Screen::Size().x < 1600);
    // The counterpart of the line above: on a phone the lab card has the English run, while a
    // desktop shows it in both.
    if (!phone || !french) {
      Quelt::Interactables::LabCard::Open(*lab_);
      Add("LabCard", *mila_->stage.Shown("QueltLabCard/Card").Get<Box>());
    }
    toolbar_ = Quelt::Whiteboard::WhiteboardToolbar::Create(*Quelt::Whiteboard::WhiteboardDesk::Instance.Get());
    toolbar_->Show(true);
    Add("Board", *mila_->stage.Shown("WhiteboardToolbarCanvas/Pill").Get<Box>());
    ShowBench();
    ShowTour();
    KitCalculator::Open();
    // On a phone the calculator is a card with a canvas of its own. On a desktop it sits among
    // other things on the right and is switched by its node.
    if (phone)
      Add("Calculator", *mila_->stage.Shown("QueltKitCalculator/Card").Get<Box>());
    else
      Add("Calculator", *mila_->stage.Shown("Right/QueltKitCalculator").Get<Box>(), false);

    // These are never switched off for the pairs, yet Look compares them with whatever is open,
    // and with each other.
    for (const char* name : {"UpperMenu", "TopBar", "ToolRail", "MainSceneUI/Map"})
      own_.push_back({.name = name, .plate = mila_->stage.Find(name).Get<Box>()});
    if (!phone) return;
    CarryTurnButtons::Ensure();
    Node& turning = mila_->stage.Find("QueltCarryTurnButtons");
    turning.Get<CarryTurnButtons>()->SetEnabled(false);  // they stay, though one carries nothing
    // IsSeen passes over anything at an alpha of 0.3 or less, so without this the buttons would
    // never be compared.
    turning.Get<Group>()->SetAlpha(1);
    Add("Turning", *turning.Child("Row")->Get<Box>());
    for (const char* name : {"JoystickCanvas/Move", "JoystickCanvas/Look", "JoystickCanvas/Run", "JoystickCanvas/Jump"})
      own_.push_back({.name = name, .plate = mila_->stage.Find(name).Get<Box>(), .isRound = true});
  }

  // Somebody waits for a reply, and one reads again what was said before.
  void ShowTalk(const std::string& first, const std::string& then, const std::string& reply, const std::string& other) {
    Talk talk("flight");
    talk.Line("first", first, "then").Line("then", then, "ask").Choice("ask", {{"one", reply}, {"other", other}});
    auto& settings = talk.def.settings;
    // The history has to be on, because its button is clicked below.
    settings.showHistory = settings.showLeave = settings.skippable = true;
    settings.skipLines = settings.SkipAll;
    talk_ = QueltDialogues::Start(talk.Done(), {}, {.record = false});
    // Each try steps on by one line until the talk waits for an answer. In that phase the replies
    // take up room too.
    ASSERT_TRUE(mila_->Until([&] {
      talk_->Continue();
      return talk_->State() == DialogueRun::Phase::Choosing;
    }));
    mila_->Run(0.6);  // it has just come up, maybe under the mouse
    mila_->stage.Click("Tools/History");
    Frames(2);
    Add("Talk", *mila_->stage.Shown("Conversation/Dialogue").Get<Box>(), false);
    pieces_.back().mustBeSeen = true;
    Add("History", *mila_->stage.Shown("DialogueHistory").Get<Box>(), false);
  }

  // With a pipette in one's hand, its bar is the longest.
  void ShowBench() {
    Node& bench = mila_->stage.Add("Bench");
    // Kept so that HideAll can destroy the node, and the hand and the bar with it.
    bench_ = bench;
    bench.Add<BenchHand>().Click(*BenchThings::Make(bench, "Pipette"));
    bench.Add<BenchBar>();
    Frames(2);
    Add("Bench", *mila_->stage.Find("PracticalBar/Bar").Get<Box>());
  }

  void ShowTour() {
    using Quelt::Tutorial::KeyCap;
    QueltCoach::Instance().Show({.lineId = "tut_pc_27_save",
                                 .eyebrowKey = "tutorial.ui.worldTour",
                                 .keys = {KeyCap::Key("Shift", true), KeyCap::Key("+"), KeyCap::Key("W")},
                                 .showSkipStep = true,
                                 .step = 18,
                                 .total = 40},
                                {}, false, false, Quelt::Tutorial::CoachPlacement::Top);
    Add("Tour", QueltCoach::Instance().Card());
  }

  // Tools or chat: each closes the other.
  void OpenAtRail(bool chat) {
    if (chat) {
      ChatManager::Instance->OnClickChat(true);
      Add("Chat", *mila_->stage.Shown("Chat/BG").Get<Box>(), false);
    } else {
      QueltToolsPanel::Toggle();
      Add("Tools", *mila_->stage.Find("ToolsCard").Get<Box>(), false);
    }
  }

  // Closes each thing in its own way and empties the lists, so that ShowAll can start afresh.
  void HideAll() {
    // After the pairs only the last two are still on. The others have to come back before they are
    // closed, as some are looked up below with Shown.
    for (const Piece& piece : pieces_) {
      if (piece.plate) piece.Turn(true);
    }
    for (const Ref<ScreenCard>& card : cards_) {
      if (card) DestroyNow(card->node());
    }
    QueltStandingNotice::Lower(QueltStandingNotice::Muted);
    (*Quelt::Mcp::QueltMcpLink::AgentActivity)(false, "");
    QueltToasts::DismissAll();
    DestroyNow(invitation_->node());
    DestroyNow(mila_->stage.Shown("ChatBot"));
    // Toggle would open the panel if it were closed, which it is whenever the chat was chosen
    // instead.
    if (QueltToolsPanel::IsOpen()) QueltToolsPanel::Toggle();
    ChatManager::Instance->OnClickChat(false);
    QUELT::Notifications::PlayerNotificationManager::Instance->showDuration = 0;
    Quelt::Interactables::LabCard::CloseCard();
    if (talk_) talk_->Stop();
    KitCalculator::Close();
    QueltCoach::Instance().Hide();
    if (bench_) DestroyNow(*bench_);
    DestroyNow(mila_->stage.Shown("WhiteboardToolbarCanvas"));
    DestroyNow(toolbar_->node());
    pieces_.clear();
    own_.clear();
    cards_.clear();
    // Gives what fades or slides out time to leave before the stick is measured and the next
    // language opens it all again.
    mila_->Run(3);
  }

  // Thumbs find it without looking: while no panel is open, it stands where it always does.
  void WatchStick() {
    if (!DeviceManager::IsMobile()) return;
    // The first call only remembers the place. Later ones allow a pixel of difference, across all
    // sizes and languages.
    const Vector2 at = mila_->stage.Find("JoystickCanvas/Move").Get<Box>()->anchoredPosition();
    if (!stickAt_) stickAt_ = at;
    if ((at - *stickAt_).Length() > 1) Fault("the left stick has another place", "none");
  }

  // Gathers what can be seen right now, then checks each piece alone for the screen's edge and for
  // cut words, and each pair for an overlap. The word passed in says at which stage it happened.
  void Look(const char* when) {
    std::vector<const Piece*> seen;
    // The room's own pieces come first, so in a sentence about two they are named first.
    for (const std::vector<Piece>* list : {&own_, &pieces_}) {
      for (const Piece& piece : *list) {
        if (piece.IsSeen())
          seen.push_back(&piece);
        else if (piece.mustBeSeen && piece.IsOn())
          Fault(piece.name + " isn't seen", when);
      }
    }
    const Rect screen{0, 0, Screen::Size().x, Screen::Size().y};
    for (size_t i = 0; i < seen.size(); ++i) {
      // What is left inside the screen is compared with the whole. Less than a full pixel lost is
      // forgiven.
      const Rect area = seen[i]->Area(), inside = Common(area, screen);
      if (inside.width < area.width - 1 || inside.height < area.height - 1)
        Fault(seen[i]->name + " leaves the screen", when);
      for (const Label* words : seen[i]->plate->node().AllBelow<Label>(false)) {
        if (words->layout().cut()) Fault(seen[i]->name + " cuts \"" + words->text() + "\"", when);
      }
      for (size_t j = i + 1; j < seen.size(); ++j) {
        if (Overlap(area, seen[j]->Area())) Fault(seen[i]->name + " and " + seen[j]->name, when);
      }
    }
  }

  // Follows the centres over 60 frames. A single jump is allowed, as a piece may still be finding
  // its place; the second one is a fault. A centre that goes from 100 to 140 and back has hopped
  // twice, one that goes to 140 and then to 120 only once.
  void WatchHops() {
    constexpr float Far = 30;  // pixels within a frame
    std::map<std::string, int> hops;
    std::map<std::string, Vector2> before;
    for (int frame = 0; frame < 60; ++frame) {
      Frames(1);
      for (const Piece& piece : pieces_) {
        // The last place is kept while a piece is hidden, so coming back more than 30 pixels away
        // counts as a jump too.
        if (!piece.IsSeen()) continue;
        const Vector2 now = piece.Area().center();
        // Comparing with exactly 2 reports a piece once, however often it jumps after that.
        if (before.contains(piece.name) && (now - before[piece.name]).Length() > Far && ++hops[piece.name] == 2)
          Fault(piece.name + " hops", "all");
        before[piece.name] = now;
      }
    }
  }

  void Fault(const std::string& words, const char* when) { faults_.insert(where_ + when + ": " + words); }

  // Declared before the visitor, so it is destroyed after her and outlives all she does.
  std::optional<OrderedDevice> device_;
  std::optional<Visitor> mila_;
  Ref<Quelt::Interactables::LabObject> lab_;
  Ref<Quelt::Invites::QueltInviteCard> invitation_;
  Ref<Quelt::Whiteboard::WhiteboardToolbar> toolbar_;
  Own<DialogueRun> talk_;
  Ref<Node> bench_;
  std::vector<Piece> pieces_, own_;  // `own_`: what the room always has
  std::vector<Ref<ScreenCard>> cards_;
  std::string where_;
};

// Puts each fault on a line of its own, so that a failed comparison with the empty text prints all
// of them at once.
std::string Lines(const std::set<std::string>& all) {
  std::string lines;
  for (const std::string& one : all) lines += one + "\n";
  return lines;
}

// Makes sure that FindStrangers does find something, without which its silence in the other tests
// would mean nothing. The same plate is reported at first and no longer once ScreenPieces knows
// it.
TEST_F(ScreenTogether, WhatHasNoPlaceIsFound) {
  Enter(DeviceManager::PC);
  if (HasFatalFailure()) return;
  Box& plate =
      Factory::Panel(MakeOverlay("Compass", ScreenPlaces::Order, false), "Plate", ColorRole::Surface, 16).box();
  plate.SetSize({120, 120});
  Frames(2);
  FindStrangers();
  EXPECT_EQ(Lines(faults_), "all: Compass/Plate has no place from ScreenPieces\n");
  // Faults only ever gather, so the first one has to go before the second look.
  faults_.clear();
  ScreenPieces::Add(plate,
                    {.rank = ScreenRank::Score, .spots = {{.corner = {1, 1}, .inwards = {22, 100}, .down = 500}}});
  Frames(2);
  FindStrangers();
  EXPECT_EQ(Lines(faults_), "");
}

TEST_F(ScreenTogether, OnADesktopNothingLiesOnAnything) {
  Enter(DeviceManager::PC);
  if (HasFatalFailure()) return;
  for (const Vector2 size : {Vector2{1920, 1080}, {1600, 900}, {1280, 720}})
    ExpectNothingCovered(size, QueltUiScale::ForHeight(size.y));
  EXPECT_EQ(Lines(faults_), "");
}

TEST_F(ScreenTogether, AllFindsItsPlaceAnewInAnotherWindowAndLanguage) {
  Enter(DeviceManager::PC);
  if (HasFatalFailure()) return;
  // The sizes shrink, grow and end where they began, so a place that was kept from an earlier size
  // would show.
  ExpectNothingCoveredAfterChanges({{1920, 1080}, {1280, 720}, {1600, 900}, {1920, 1080}});
  EXPECT_EQ(Lines(faults_), "");
}

TEST_F(ScreenTogether, OnAPhoneNothingLiesOnAnything) {
  Enter(DeviceManager::MOBILE);
  if (HasFatalFailure()) return;
  // The letters stay large at each size here, where the desktop test lets the height decide.
  for (const Vector2 size : {Vector2{1600, 720}, {1280, 720}, {1280, 960}})
    ExpectNothingCovered(size, QueltUiScale::Size::Large);
  stickAt_.reset();  // the larger rail reaches farther down: there, the stick always stands beside it
  ExpectNothingCovered({1600, 720}, QueltUiScale::Size::Larger);
  EXPECT_EQ(Lines(faults_), "");
}

}  // namespace
