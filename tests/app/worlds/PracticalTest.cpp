// The practical: its protocols, and a learner who works through one from the first step to the last, with a mouse and
// with a headset's hands.
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/backend/session/SceneData.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/arriving/PlayerTemplate.h"
#include "app/people/headset/QueltLocalRig.h"
#include "app/people/headset/QueltXRSession.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/worlds/practical/BenchHand.h"
#include "app/worlds/practical/BenchThings.h"
#include "app/worlds/practical/ProtocolBoard.h"
#include "app/worlds/practical/SDK_Chimie_BecBusen.h"
#include "app/worlds/practical/SDK_Chimie_Generateur.h"
#include "app/worlds/practical/SDK_Chimie_Main.h"
#include "app/worlds/practical/SDK_Chimie_Menu.h"
#include "app/worlds/practical/SDK_Chimie_PipetteAction.h"
#include "app/worlds/practical/SDK_Chimie_Protocol.h"
#include "app/worlds/practical/SDK_Chimie_Thermocycleur.h"
#include "app/worlds/practical/SDK_Chimie_Tubeessai.h"
#include "app/worlds/practical/SDK_Chimie_Wobble.h"
#include "app/worlds/practical/tutorials/ColumnTutorial.h"
#include "app/worlds/practical/tutorials/PipetteTutorial.h"
#include "app/worlds/practical/tutorials/SDK_Chimie_TutoTubeEssai.h"
#include "base/data/Assets.h"
#include "engine/headset/SimulatedHeadset.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/OrderedDevice.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/engine/Stage.h"

using infoTp::Etape;

namespace {

// Builds a step by hand as the file reader would, with several names in one string separated by
// slashes. Without an amount it is 0.
Etape PracticalStep(const char* from, const char* into, const char* to, float amount = 0) {
  Etape made;
  made.setUpNom(from, into, to);
  made.quantiter = amount;
  return made;
}

TEST(PracticalStep, AsksForNamesAndNumbers) {
  // The names are paired by position, so A goes with C and B with D. If a name occurs twice, as in
  // "A/A" with "C/D", the first pairing stands.
  const Etape wanted = PracticalStep("A/B", "C/D", "E/F", 20);
  EXPECT_EQ(wanted.correspondance, (std::map<std::string, std::string>{{"A", "C"}, {"B", "D"}}));
  EXPECT_EQ(PracticalStep("A/A", "C/D", "").correspondance.at("A"), "C");
  // What was done may name fewer sources than were asked for, but no foreign one: "A" fits "A/B"
  // and "A/X" doesn't. The target must be complete or empty, so "E" doesn't fit "E/F". The amount
  // must be equal.
  const struct {
    Etape done;
    bool fits;
  } cases[]{{PracticalStep("A/B", "", "E/F", 20), true}, {PracticalStep("A", "", "E/F", 20), true},
            {PracticalStep("A", "", "E", 20), false},    {PracticalStep("A/X", "", "E/F", 20), false},
            {PracticalStep("A/B", "", "", 20), true},    {PracticalStep("A/B", "", "E/F", 21), false}};
  // `done` refers to the entry in the table itself, so the difference of the addresses is the
  // index of the failing case.
  for (const auto& [done, fits] : cases) EXPECT_EQ(wanted.Equals(done), fits) << &done - &cases[0].done;
  for (const char* half : {"0.5", "0,5", " 0.5\r"}) EXPECT_EQ(infoTp::Number(half), 0.5f) << half;
}

TEST(PracticalStep, AmountsStandBesideTheirNames) {
  Etape step = PracticalStep("A/B", "C/D", "");
  step.SetUpLiquide("20/0,5");
  // An amount of -1 sets nothing: the 20 and the 0.5 from the line before remain.
  step.SetUpLiquide("-1");
  EXPECT_EQ(step.correspondanceliquide, (std::map<std::string, float>{{"C", 20}, {"D", 0.5f}}));
}

// The text mixes good lines with three bad ones and uses carriage returns, as files from other
// systems do. Bad lines are collected in `wrong` and the reading goes on after them.
TEST(ProtocolFile, ReadsStepsColoursAndThings) {
  const ProtocolFile file = ProtocolFile::Read(
      "Title\r\nEtape 1 : First\r\n-Vortex,A,Careful\r\n-Afficher,Draw,Pipette Tube,0.5,A, ,B,No,Bec\r\n"
      "Nothing\r\nEtape 2 : Second\r\n-Afficher,Add,Tube,1,A\r\n-Afficher,Heat,Four,60,5,A\r\n"
      "GenCaracteristiques\r\nCouleur,A,Marron\r\nCouleur,B,Unknown\r\nGenObjets\r\nPoubelle\r\n");
  EXPECT_EQ(file.headings.at(2), "Second");
  const Etape& draw = file.steps.at(1).at(2);
  EXPECT_EQ(draw.type_etape, infoTp::AjoutDansPipette) << "the first word in the table decides";
  EXPECT_EQ(draw.quantiter, 0.5f);
  // The lone space between two commas is kept as a name and not dropped as an empty field.
  EXPECT_EQ(draw.nomArrive, std::vector<std::string>{" "});
  EXPECT_TRUE(draw.checkBec && draw.visible);
  // The line for this part doesn't begin with "-Afficher", so the part counts as a step but isn't
  // shown.
  EXPECT_FALSE(file.steps.at(1).at(1).visible);
  // The Add line before it lacks fields and is listed as wrong. It takes no number, so the heating
  // is part 1 of step 2.
  EXPECT_EQ(file.steps.at(2).at(1).temperature, 60);
  EXPECT_EQ(file.wrong, (std::vector<std::string>{"Nothing", "-Afficher,Add,Tube,1,A", "Couleur,B,Unknown"}));
  EXPECT_EQ(file.objects, std::vector<std::vector<std::string>>{{"Poubelle"}});
}

// Names and texts may differ between the languages, so just the kind of step, the amount, the
// programme and the flag for the flame are compared. Whoever changes one of the two files has to
// change the other in the same place.
TEST(ProtocolFile, OursSayTheSameInBothLanguages) {
  const Stage stage;
  for (const std::string& name : SDK_Chimie_Main::Protocols()) {
    ProtocolFile files[2];
    for (int i : {0, 1}) {
      files[i] = ProtocolFile::Read(Assets::Read((i ? "practical/fr/" : "practical/en/") + name + ".txt").value_or(""));
      // The message is put together only if the check fails, so front() isn't reached with an
      // empty list.
      EXPECT_TRUE(files[i].wrong.empty()) << name << ": " << files[i].wrong.front();
    }
    ASSERT_EQ(files[0].steps.size(), files[1].steps.size());
    ASSERT_EQ(files[0].objects.size(), files[1].objects.size());
    for (const auto& [number, parts] : files[0].steps) {
      // With equal numbers of parts asserted first, the lookups below are meant to find a partner
      // for each part. The [] would otherwise add an empty step.
      ASSERT_EQ(parts.size(), files[1].steps[number].size());
      for (const auto& [part, step] : parts) {
        const Etape& other = files[1].steps[number][part];
        EXPECT_TRUE(step.type_etape == other.type_etape && step.quantiter == other.quantiter &&
                    step.programme == other.programme && step.checkBec == other.checkBec)
            << name << " " << number << "-" << part;
      }
    }
  }
}

// ---- somebody who does what the protocol says, whatever hands they have

struct Learner : testing::Test {
  SDK_Chimie_Main* main = nullptr;

  virtual Stage& stage() = 0;
  virtual void Take(Node& thing) = 0;
  virtual void PutBack() = 0;
  virtual void Dip(Node& into) = 0;  // the pipette in the hand
  virtual void Set(float microlitres) = 0;
  virtual void Cap() = 0;
  virtual void TurnOver() = 0;
  virtual void HoldOver(Node& bin) = 0;
  virtual void PutInto(Node& place) = 0;
  virtual void Use(Node& machine) = 0;

  void Begin(const std::string& protocol) {
    main = &stage().Add("Main").Add<SDK_Chimie_Main>();
    main->StartProtocol(protocol);
    stage().Run(0.5);
  }
  // Asked for on each call, so after another StartTutorial it gives the one that runs now.
  static SDK_Chimie_Protocol& Protocol() { return *SDK_Chimie_Protocol::Current; }
  static Node& Thing(std::string_view name) { return *Protocol().node().Find(name); }
  // The vessel that holds this, with the smallest number of microlitres if there are several.
  static Node& Vessel(const std::string& solution) {
    const SDK_Chimie_Wobble* best = nullptr;
    for (const SDK_Chimie_Wobble* one : Protocol().node().AllBelow<SDK_Chimie_Wobble>()) {
      const Node& vessel = *one->node().parent();
      const bool empty = solution == SDK_Chimie_Wobble::Nothing;
      if (vessel.tag == "embout" || (empty && vessel.tag == "Extract") || one->Get_name() != solution) continue;
      if (!best || one->Getliquide() < best->Getliquide()) best = one;
    }
    EXPECT_TRUE(best) << "nothing holds " << solution;
    // If nothing was found, the failure is already noted, and the protocol's own node keeps the
    // callers from following a null pointer.
    return best ? *best->node().parent() : Protocol().node();
  }
  static SDK_Chimie_PipetteAction& Pipette() { return *Protocol().node().Below<SDK_Chimie_PipetteAction>(); }
  bool Holds(const Node& thing) { return thing.Get<SDK_ObjectControl>()->HeldBy() != SDK_ObjectControl::None; }
  // Puts away whatever else is in the hand, takes the pipette and fetches a tip if there is none.
  // If the pipette is already held it returns at once, without looking for a tip.
  void HoldPipette() {
    if (Holds(Pipette().node())) return;
    PutBack();
    Take(Pipette().node());
    if (!Pipette().Has_Embout()) Dip(*Protocol().node().Find("embout0"));
    ASSERT_TRUE(Pipette().Has_Embout());
  }

  // The first name in `nomDepart` chooses the vessel, so a step must have at least one. Steps
  // build on each other: drawing leaves the filled pipette in the hand, and the column and tube
  // steps count on finding it there.
  void Do(const Etape& step) {
    const std::string& solution = step.nomDepart.front();
    switch (step.type_etape) {
      case infoTp::AjoutDansPipette:
        HoldPipette();
        // The volume comes before the dip, because the dip draws what is set at that moment.
        Set(step.quantiter);
        return Dip(Vessel(solution));
      case infoTp::AjoutDansColonne: return Dip(Thing("extracteur"));
      case infoTp::AjoutDansTube:
        // The tube has to stand at the burning flame before anything is put into it. The hand is
        // emptied first to carry the tube, and the pipette is taken up again afterwards. Its
        // liquid must survive being put down.
        if (step.checkBec) {
          PutBack();
          Use(Thing("source"));
          Take(Vessel(solution));
          PutInto(Thing("source"));
          HoldPipette();
        }
        return Dip(Vessel(solution));
      case infoTp::vortex:
        PutBack();
        Take(Vessel(solution));
        // Closed first, since an open tube spills when it is turned. Four turns are an even
        // number, so it is upright again when it is opened.
        Cap();
        for (int i = 0; i < 4; ++i) TurnOver();
        Cap();
        return PutBack();
      case infoTp::thermo:
        PutBack();
        Take(Vessel(solution));
        PutInto(Thing("Thermocycleur"));
        // One step forward in the selection gives the programme this protocol wants. Started
        // without it, the machine runs the wrong one.
        Thing("Thermocycleur").Get<SDK_Chimie_Thermocycleur>()->IncrementeSelect();
        return Thing("Thermocycleur").Get<SDK_Chimie_Thermocycleur>()->ActivateThermo();
      case infoTp::Jetter:
        PutBack();
        Take(Vessel(solution));
        HoldOver(Thing("Poubelle"));
        // The first turn empties the tube over the bin and the second sets it upright again, ready
        // to be put back.
        TurnOver();
        TurnOver();
        return PutBack();
      default: FAIL() << "nobody can do this";
    }
  }
  void WorkThrough(const std::string& protocol) {
    Begin(protocol);
    const ProtocolFile& file = Protocol().file();
    for (const auto& [number, parts] : file.steps) {
      for (const auto& [part, step] : parts) {
        // Compares addresses, not contents: `file` is the protocol's own and not a copy, so
        // Expected must point into the same map. Two equal steps in a row are still told apart.
        ASSERT_EQ(Protocol().Expected(), &step) << number << "-" << part;
        Do(step);
        // If the step was refused, the board's warning goes into the message, which tells why the
        // learner got stuck.
        ASSERT_NE(Protocol().Expected(), &step) << step.text << "\n" << Protocol().board->warning();
        EXPECT_TRUE(Protocol().board->Ticked(number, part));
      }
    }
    EXPECT_FALSE(Protocol().Expected());
  }
};

// ---- with a mouse

struct WithMouse : Learner {
  Stage stage_{StartQuelt};
  Stage& stage() override { return stage_; }
  // Sets up just what the bench needs of a world: a device, a camera that looks 18 degrees down,
  // and a player who counts as one's own. The free cursor comes last, as clicks are aimed at
  // pixels.
  WithMouse() {
    stage_.Add("Device").Add<DeviceManager>([](DeviceManager& manager) { manager.myDevice = DeviceManager::PC; });
    stage_.Add("Eye").tag = "MainCamera";
    stage_.Find("Eye").Add<Camera>();
    stage_.Find("Eye").SetLocalPose({0.3f, 1.6f, 1.15f}, Quaternion::Euler({18, 0, 0}), One);
    stage_.Add("Player").Add<PlayerNetworkSetup>([](PlayerNetworkSetup& setup) { setup.mine = true; });
    stage_.Find("Player").SetPosition({0.3f, 0, 1.15f});
    QueltPointerMode::SetFreeCursor(true);
    stage_.Run(0.3);
  }
  // Aims at the middle of the colliders below the thing, or at its own position if it has none.
  // The eye turns first and the stage runs, because the pixel is computed from the new view.
  void ClickOn(Node& thing) {
    Bounds area;
    for (const Collider* one : thing.AllBelow<Collider>()) area.Add(one->bounds());
    const Vector3 place = area.Empty() ? thing.position() : area.center();
    // Things beside one are seen when one turns to them.
    Node& eye = stage_.Find("Eye");
    eye.SetRotation(Quaternion::Looking(place - eye.position()));
    stage_.Run(0.1);
    const Vector3 pixel = Camera::Main()->ToScreen(place);
    stage_.ClickAt({pixel.x, pixel.y});
    stage_.Run(0.1);
  }
  void Take(Node& thing) override {
    ClickOn(thing);
    // Checked right after the click; the 0.6 seconds that follow leave time for the thing to reach
    // the hand.
    ASSERT_TRUE(Holds(thing)) << thing.name;
    stage_.Run(0.6);
  }
  void PutBack() override {
    // With an empty hand there is no button to click, so steps may call this without asking first.
    if (!BenchHand::Here->Held()) return;
    stage_.Click("practical.putBack");
    stage_.Run(1);
  }
  void Dip(Node& into) override {
    ClickOn(into);
    stage_.Run(2.2);
  }
  void Set(float microlitres) override {
    const float way = microlitres - Pipette().Capacity();
    if (way == 0) return;
    stage_.Hover(way > 0 ? "PracticalBar/Bar/More" : "PracticalBar/Bar/Less");
    stage_.HoldMouse(true);
    // The button stays down until the volume is met exactly. From 100 to 20, `way` is -80 and
    // "Less" is held. The 2000 frames end the loop if the value is jumped over, and the assertion
    // then fails.
    for (int i = 0; i < 2000 && Pipette().Capacity() != microlitres; ++i) stage_.Frame();
    stage_.HoldMouse(false);
    stage_.Run(0.1);
    ASSERT_EQ(Pipette().Capacity(), microlitres);
  }
  void Cap() override { stage_.Press(Key::O); }
  void TurnOver() override {
    stage_.Press(Key::R);
    stage_.Run(0.9);
  }
  void HoldOver(Node& bin) override {
    ClickOn(bin);
    stage_.Run(1);
  }
  void PutInto(Node& place) override {
    ClickOn(place);
    stage_.Run(1);
  }
  void Use(Node& machine) override {
    ClickOn(machine);
    stage_.Run(0.3);
  }
};

TEST_F(WithMouse, DilutesFromTheFirstStepToTheLast) { WorkThrough("Dilution"); }
TEST_F(WithMouse, PurifiesFromTheFirstStepToTheLast) { WorkThrough("Purification"); }

// The language changes in the middle of a protocol. Words on the board and on the rack must
// follow, while the ticks and the place in the protocol stay.
TEST_F(WithMouse, TheProtocolGoesOnInAnotherLanguage) {
  Begin("Dilution");
  Do(*Protocol().Expected());
  const auto reads = [](std::string_view words) {
    return std::ranges::any_of(Protocol().node().AllBelow<Label>(),
                               [&](const Label* one) { return one->text() == words; });
  };
  for (const auto& [language, step, rack] : {std::tuple{"fr", "Versez l’encre dans un tube vide.", "Encre"},
                                             std::tuple{"en", "Put the ink into an empty tube.", "Ink"}}) {
    Quelt::UI::QueltLoc::SetLanguage(language);
    EXPECT_TRUE(reads(step) && reads(rack)) << language;
    EXPECT_TRUE(Protocol().board->Ticked(1, 1) && !Protocol().board->Ticked(1, 2));
  }
  Do(*Protocol().Expected());
  // Parts count from 1, so after two finished ones the third is due.
  EXPECT_EQ(Protocol().getEtapeInter(), 3);
}

TEST_F(WithMouse, AWrongThrowIsRefusedAndEverythingCanBePutBack) {
  Begin("Dilution");
  Node& water = Vessel("Water");
  Take(water);
  HoldOver(Thing("Poubelle"));
  TurnOver();
  // Water is still needed, so the bin refuses it: a warning appears and the 1800 stay in the tube,
  // although it was upside down. The next turn sets it upright again.
  EXPECT_NE(Protocol().board->warning(), "");
  EXPECT_EQ(water.Below<SDK_Chimie_Wobble>()->Getliquide(), 1800);
  TurnOver();
  PutBack();
  // The first step is done; what is drawn then is spilled.
  Do(*Protocol().Expected());
  EXPECT_EQ(Vessel("Ink").Below<SDK_Chimie_Wobble>()->Getliquide(), 900);
  Dip(Thing("Poubelle"));
  EXPECT_FALSE(Pipette().HasLiquide());
  Dip(Vessel("Ink"));
  EXPECT_EQ(Protocol().getEtapeInter(), 2) << "drawing again is allowed, and ticks nothing";
  EXPECT_EQ(Vessel("Ink").Below<SDK_Chimie_Wobble>()->Getliquide(), 800);
  // Goes back to the state after the last accepted step, not to the beginning. The second draw is
  // undone, and the 100 that were spilled are in the tip again.
  main->ResetPos();
  EXPECT_EQ(Vessel("Ink").Below<SDK_Chimie_Wobble>()->Getliquide(), 900);
  EXPECT_EQ(Pipette().ulAmount(), 100) << "as after the last step";
}

// Away from the bin nothing holds the liquid back, so a turn empties the open tube completely. The
// same node is looked at after the reset, which refills it and doesn't replace it.
TEST_F(WithMouse, AnOpenTubeSpillsAndIsFilledAgain) {
  Begin("Dilution");
  Node& water = Vessel("Water");
  Take(water);
  TurnOver();
  EXPECT_FALSE(water.Below<SDK_Chimie_Wobble>()->Hasliquide());
  TurnOver();
  PutBack();
  main->ResetPos();
  EXPECT_EQ(water.Below<SDK_Chimie_Wobble>()->Getliquide(), 1800);
}

TEST_F(WithMouse, AFullTipThatWasTakenOffComesBackAndTheBoxHasMore) {
  Begin("Dilution");
  Do(*Protocol().Expected());
  Cap();  // takes the tip off, with the ink in it
  stage_.Run(0.1);
  ASSERT_FALSE(Pipette().Has_Embout());
  // The tip had left the pipette with the drawn ink in it. The reset must restore both the tip and
  // its content, or the next step couldn't be done.
  main->ResetPos();
  EXPECT_EQ(Pipette().ulAmount(), 100);
  EXPECT_EQ(Pipette().Get_name(), "Ink");
  stage_.Run(0.5);
  HoldPipette();
  Do(*Protocol().Expected());
  EXPECT_EQ(Protocol().getEtapeInter(), 3);

  Node& box = Thing("generateurObjet");
  // The box notices that its present item is gone and provides another within the next frames.
  Destroy(*box.Get<SDK_Chimie_Generateur>()->linkItem());
  stage_.Run(0.1);
  EXPECT_TRUE(box.Get<SDK_Chimie_Generateur>()->linkItem());
}

TEST_F(WithMouse, WhatDoesNotFitChangesNothingAndWarnsForAWhile) {
  Begin("Dilution");
  HoldPipette();
  Dip(Vessel("Water"));  // ink was asked for
  EXPECT_FALSE(Pipette().HasLiquide());
  EXPECT_NE(Protocol().board->warning(), "");
  // The warning goes by itself after this time, and the first step is still the one expected.
  stage_.Run(ProtocolBoard::WarningSeconds);
  EXPECT_EQ(Protocol().board->warning(), "");
  EXPECT_EQ(Protocol().getEtapeInter(), 1);
}

// There, nobody can read the board from the bench.
TEST_F(WithMouse, OnAPhoneTheBarSaysWhatIsToBeDoneAndWhatWasWrong) {
  // The device and the screen are set before Begin, so that the board is laid out for a phone from
  // the start.
  stage_.Find("Device").Get<DeviceManager>()->myDevice = DeviceManager::MOBILE;
  Screen::Set({1600, 720});
  Begin("Dilution");
  const auto said = [&] { return stage_.Shown("PracticalBar/Bar/Words").Get<Label>()->text(); };
  stage_.Run(0.2);
  const std::string first = Protocol().Expected()->text;
  EXPECT_EQ(said(), first);
  EXPECT_FALSE(stage_.Find("Page1").Find("Checkbox2-1")) << "each step has a page of its own, with larger letters";
  HoldPipette();
  EXPECT_EQ(said(), first);
  Dip(Vessel("Water"));  // ink was asked for
  EXPECT_NE(Protocol().board->warning(), "");
  EXPECT_EQ(said(), Protocol().board->warning());
  stage_.Run(ProtocolBoard::WarningSeconds);
  // The bar first shows the step, then the warning in its place, and the step again once the
  // warning has run out. The step itself hasn't changed.
  EXPECT_EQ(said(), first);
  main->StartTutorial("TutoPipette");
  stage_.Run(0.2);
  EXPECT_EQ(said(), Quelt::UI::QueltLoc::Get("practical.pipette.1"));
}

TEST_F(WithMouse, ATapBesideATubeMeansItAndOneFarAwayNothing) {
  Begin("Dilution");
  Screen::Set({1600, 720});
  Node& ink = Vessel("Ink");
  stage_.Find("Eye").SetRotation(Quaternion::Looking(ink.position() - stage_.Find("Eye").position()));
  stage_.Run(0.1);
  const Vector3 place = Camera::Main()->ToScreen(ink.position());
  const struct {
    DeviceManager::device device;
    // How many pixels below the tube's middle the tap lands. At 45 a mouse misses and a finger
    // takes the tube; at 200 the finger misses too. The successful case comes last because nothing
    // puts the tube back afterwards.
    float below;
    bool taken;
  } cases[]{{DeviceManager::PC, 45, false}, {DeviceManager::MOBILE, 200, false}, {DeviceManager::MOBILE, 45, true}};
  for (const auto& [device, below, taken] : cases) {
    stage_.Find("Device").Get<DeviceManager>()->myDevice = device;
    stage_.ClickAt({place.x, place.y - below});
    stage_.Run(0.1);
    EXPECT_EQ(BenchHand::Here->Held() != nullptr, taken) << below;
  }
}

TEST_F(WithMouse, TheTutorialFollowsWhatOneDoes) {
  main = &stage_.Add("Main").Add<SDK_Chimie_Main>();
  main->StartTutorial("TutoTubeEssai");
  stage_.Run(0.5);
  // The cast is right just for the tutorial started above; another name there needs another type
  // here.
  auto& tutorial = static_cast<SDK_Chimie_TutoTubeEssai&>(Protocol());
  Take(Vessel("solution"));
  EXPECT_EQ(tutorial.Etape(), 2);
  Cap();
  stage_.Run(0.1);
  EXPECT_EQ(tutorial.Etape(), 3);
  Cap();
  stage_.Run(0.1);
  EXPECT_TRUE(stage_.Has("Demonstration"));
  // An even number of turns, so the tube is upright when the tutorial goes on to the bin.
  for (int i = 0; i < 4; ++i) TurnOver();
  EXPECT_EQ(tutorial.Etape(), 4);
  Cap();
  HoldOver(Thing("Poubelle"));
  TurnOver();
  EXPECT_TRUE(tutorial.Finished());
}

TEST_F(WithMouse, TheSecondTutorialTeachesThePipette) {
  main = &stage_.Add("Main").Add<SDK_Chimie_Main>();
  main->StartTutorial("TutoPipette");
  stage_.Run(0.5);
  const auto& tutorial = static_cast<PipetteTutorial&>(Protocol());
  // `empty` is looked up before anything is poured. Once filled it no longer counts as holding
  // nothing, and the search would give another vessel.
  Node &full = Vessel("solution"), &empty = Vessel(SDK_Chimie_Wobble::Nothing);
  Take(Pipette().node());
  Dip(full);
  EXPECT_EQ(tutorial.Etape(), 2) << "it still has no tip";
  HoldPipette();
  // The pipette is already in the hand, so HoldPipette returned at once and hasn't fetched a tip.
  if (!Pipette().Has_Embout()) Dip(Thing("embout0"));
  Dip(full);
  // The tip brought the tutorial to step 3. The dip that followed doesn't advance it, because the
  // volume isn't set yet.
  EXPECT_EQ(tutorial.Etape(), 3) << "nor the right volume";
  Set(PipetteTutorial::Volume);
  Dip(full);
  Dip(empty);
  EXPECT_TRUE(tutorial.Finished());
  EXPECT_EQ(empty.Below<SDK_Chimie_Wobble>()->Getliquide(), PipetteTutorial::Volume);
}

TEST_F(WithMouse, TheOthersTeachMachinesAndTheColumn) {
  main = &stage_.Add("Main").Add<SDK_Chimie_Main>();
  main->StartTutorial("TutoAppareil");
  stage_.Run(0.5);
  Use(Thing("source"));
  for (const char* place : {"source", "Thermocycleur"}) {
    Take(Vessel("solution"));
    PutInto(Thing(place));
  }
  // No next tutorial is named until this one is finished, and the machine hasn't been started yet.
  EXPECT_EQ(main->NextTutorial(), "");
  Thing("Thermocycleur").Get<SDK_Chimie_Thermocycleur>()->ActivateThermo();
  EXPECT_EQ(main->NextTutorial(), "TutoExtract");
  Node& tube = Vessel("solution");
  ClickOn(tube);
  EXPECT_FALSE(Holds(tube)) << "the lid is shut";
  main->ResetPos();  // it was the wrong programme
  // After the reset the machine gets its full running time before the tube is taken, since a click
  // on it during the run took nothing.
  stage_.Run(SDK_Chimie_Thermocycleur::Runs);
  Take(tube);

  main->StartTutorial("TutoExtract");
  stage_.Run(0.5);
  Node& empty = Vessel(SDK_Chimie_Wobble::Nothing);
  HoldPipette();
  Dip(Vessel("solution"));
  // Refused, so the pipette keeps its liquid. The column has to come before the empty tube.
  Dip(empty);
  EXPECT_TRUE(Pipette().HasLiquide()) << "it goes onto the column first";
  // The first dip gives the solution to the column, and the second takes up what then goes into
  // the empty tube as ColumnTutorial::Clean.
  Dip(Thing("extracteur"));
  Dip(Thing("extracteur"));
  Dip(empty);
  EXPECT_EQ(empty.Below<SDK_Chimie_Wobble>()->Get_name(), ColumnTutorial::Clean);
}

// ---- with a headset's hands

struct WithHands : Learner {
  // Members are made in this order, so the device is ordered and the headset exists before the
  // stage starts. They go in the reverse order, the stage before the headset.
  OrderedDevice ordered{DeviceManager::VR};
  SimulatedHeadset headset;
  Stage stage_{StartQuelt};
  Stage& stage() override { return stage_; }
  Ref<Node> held;
  bool over = false;

  WithHands() {
    stage_.Add("Device").Add<DeviceManager>();
    Headset::SetDevice(&headset);
    stage_.Frame();
    QueltXRSession::Ensure();
    // The floor's box is 1 high around -0.5, so its top lies at 0, where the player stands.
    stage_.Add("Floor").Add<Collider>([](Collider& floor) { floor.SetBox({0, -0.5f, 0}, {40, 1, 40}); });
    stage_.Add("Bench").Add<Collider>([](Collider& top) { top.SetBox({0.2f, 1.04f, 2.36f}, {1.86f, 0.09f, 0.84f}); });
    Node& player = stage_.Add("Player");
    // Kept inactive while it is built, so that `mine` and `avatarLoaded` are set before its parts
    // wake up. The rig is attached once the player is active.
    player.SetActive(false);
    BuildPlayer(player);
    PlayerNetworkSetup& person = *player.Get<PlayerNetworkSetup>();
    person.mine = person.avatarLoaded = true;
    player.SetActive(true);
    QueltLocalRig::AttachIfHeadset(person);
    stage_.Run(0.5);
    QueltXRRig::Current->TeleportTo({0.05f, 0, 1.45f}, 0);
    stage_.Run(0.3);
  }
  // Takes the headset away before the member itself is destroyed, so no pointer to it is left
  // behind.
  ~WithHands() override { Headset::SetDevice(nullptr); }
  Controller& hand() { return headset.hand(Hand::Right); }

  // What is to come to a place: the thing in the hand, or the hand itself.
  Vector3 Point() {
    if (!held) return QueltXRRig::Current->RightHand()->position();
    auto* pipette = held->Get<SDK_Chimie_PipetteAction>();
    return pipette ? pipette->TipEnd() : held->position();
  }
  // The gap is measured in the room but the hand's position belongs to the headset's own space, so
  // it is turned back through the rig's offset. Three rounds measure afresh, because a held thing
  // follows the hand and may not have arrived after the first.
  void Move(Vector3 place) {
    const Matrix4 back = QueltXRRig::Current->Origin()->offset->world().Inverse();
    for (int i = 0; i < 3; ++i) {
      hand().position = hand().position + back.Direction(place - Point());
      stage_.Run(0.05);
    }
  }
  void Lift() { Move(Point() + Up * 0.25f); }
  // The thing in the hand stands upright, or on its head.
  void Upright(bool upright) {
    const Quaternion now = held->rotation(), wanted = upright ? Quaternion{} : Quaternion::Around(Forward, 180);
    const Quaternion room = QueltXRRig::Current->Origin()->offset->rotation();
    // The turn is found in the room and then carried over into the headset's space, between the
    // inverse of the offset's rotation and the rotation itself. Leaving that out would tilt the
    // thing about the wrong axis as soon as the rig is turned.
    const Quaternion turn = wanted * now.Inverse();
    hand().rotation = room.Inverse() * turn * room * hand().rotation;
    stage_.Run(0.1);
  }
  void Take(Node& thing) override {
    const Vector3 middle = thing.Get<Collider>()->bounds().center();
    Move(middle);
    hand().grip = 1;
    stage_.Run(0.1);
    ASSERT_TRUE(Holds(thing)) << thing.name;
    // Set after the grip has worked. Until then Point must mean the bare hand, or Move would aim
    // with a thing that isn't held.
    held = thing;
    over = false;
    Upright(true);
    Lift();
  }
  void PutBack() override {
    if (!held) return;
    Upright(true);
    BenchPlace* place = BenchPlace::Nearest(Protocol().node(), held->Get<SDK_ObjectControl>()->fits, *held);
    // The thing is released a little above its place. If no place fits, the hand opens where it
    // is.
    if (place) Move(place->node().position() + Up * 0.03f);
    LetGo();
  }
  void LetGo() {
    hand().grip = 0;
    held = nullptr;
    stage_.Run(1);
  }
  void Dip(Node& into) override {
    // The tip comes from 0.2 above and goes straight down into the mouth, then rises again, so it
    // doesn't pass through the side of the vessel. `into` must have a child named "Mouth".
    const Node* mouth = into.Child("Mouth");
    Move(mouth->position() + Up * 0.2f);
    Move(mouth->position());
    stage_.Run(1.2);
    Lift();
  }
  void Set(float microlitres) override {
    const float way = microlitres - Pipette().Capacity();
    hand().stick = {0, way > 0 ? 1.0f : -1.0f};
    // If the volume is already right, the loop doesn't run and the stick is released before a
    // frame has seen it.
    for (int i = 0; i < 2000 && Pipette().Capacity() != microlitres; ++i) stage_.Frame();
    hand().stick = {};
    stage_.Run(0.2);
    ASSERT_EQ(Pipette().Capacity(), microlitres);
  }
  void Cap() override {
    // Pressed and released with time for each, so that a second call counts as a new press.
    hand().primary = true;
    stage_.Run(0.1);
    hand().primary = false;
    stage_.Run(0.1);
  }
  void TurnOver() override {
    over = !over;
    Upright(!over);
  }
  void HoldOver(Node& bin) override { Move(bin.position() + Up * 0.4f); }
  void PutInto(Node& thing) override {
    // Searches below the machine itself, not the whole bench. Unlike PutBack it expects a place
    // for tubes to exist there.
    BenchPlace* place = BenchPlace::Nearest(thing, BenchPlace::Tubes, *held);
    Move(place->node().position() + Up * 0.05f);
    LetGo();
  }
  // The hands don't touch the machine here; it is switched directly, so it must carry an
  // SDK_Chimie_BecBusen.
  void Use(Node& machine) override { machine.Get<SDK_Chimie_BecBusen>()->ActivateBecBusen(); }
};

TEST_F(WithHands, DilutesFromTheFirstStepToTheLast) { WorkThrough("Dilution"); }
TEST_F(WithHands, PurifiesFromTheFirstStepToTheLast) { WorkThrough("Purification"); }

// ---- from the list of ready-made spaces to the bench

TEST(PracticalWorld, IsForOneAndBeginsWithAChoice) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterReadyMade("Practical"));
  EXPECT_EQ(SceneData::instance->roomMode, SceneData::Solo);
  EXPECT_NE(SceneData::instance->RoomToJoinName, "Practical") << "others who come have rooms of their own";
  ASSERT_TRUE(mila.Until([&] { return mila.stage.Has("Menu_Principal"); }));
  mila.Run(0.5);
  mila.stage.Click("practical.protocols");
  mila.Run(0.5);
  mila.stage.Click("practical.protocol.Dilution");
  mila.Run(0.5);
  ASSERT_TRUE(SDK_Chimie_Protocol::Current);
  EXPECT_TRUE(SDK_Chimie_Protocol::Current->Expected());
  EXPECT_FALSE(SDK_Chimie_Main::Instance->node().Get<SDK_Chimie_Menu>()->IsOpen());

  // She stands up, walks away, and goes on where she was.
  const auto isAtBench = [&] {
    mila.Run(0.5);
    return CameraOrbit::Current()->DesiredDistance() < 0.5f && !PlayerMovement::MayWalk() &&
           mila.stage.Has("closeView.back");
  };
  EXPECT_TRUE(isAtBench());
  const Vector3 bin = Camera::Main()->ToScreen(mila.stage.Find("Poubelle").position() + Up * 0.05f);
  mila.stage.MoveMouse({bin.x, bin.y});
  EXPECT_TRUE(mila.Until(
      [&] {
        const Node* tip = Scenes::Find("QueltTooltip");
        return tip && tip->Below<Label>()->text() == "Bin";
      },
      3));
  mila.stage.Click("closeView.back");
  EXPECT_FALSE(isAtBench());
  EXPECT_TRUE(PlayerMovement::MayWalk());
  // She may use the bench again once it has the focus, so the key is pressed after that and not
  // straight after standing up.
  ASSERT_TRUE(mila.Until([&] { return QueltInteractable::Focused(); }, 3));
  mila.stage.Press(Key::E);
  EXPECT_TRUE(isAtBench());
  EXPECT_EQ(SDK_Chimie_Main::Instance->running(), "Dilution");
  mila.stage.Press(Key::Escape);
  EXPECT_FALSE(isAtBench());
  mila.GoHome();
  EXPECT_FALSE(SDK_Chimie_Main::Instance);
}

TEST(PracticalWorld, OnAPhoneEachTubeHasRoomForAFinger) {
  constexpr float Finger = 72;  // pixels: 7 millimetres
  // Ordered before Mila and the world are made, so that both start out on a phone.
  const OrderedDevice phone(DeviceManager::MOBILE);
  Visitor mila;
  Scenes::Kept().Add("Device").Add<DeviceManager>();
  Screen::Set({1600, 720});
  ASSERT_TRUE(mila.EnterReadyMade("Practical"));
  ASSERT_TRUE(mila.Until([&] { return mila.stage.Has("Menu_Principal"); }));
  // The menu is closed by hand because the protocol is started directly and not chosen there.
  SDK_Chimie_Main::Instance->node().Get<SDK_Chimie_Menu>()->FermerMenuOption();
  SDK_Chimie_Main::Instance->StartProtocol("Purification");
  mila.Run(3);
  std::vector<Vector2> tubes;
  for (const SDK_Chimie_Tubeessai* tube : SDK_Chimie_Protocol::Current->node().AllBelow<SDK_Chimie_Tubeessai>()) {
    const Vector3 seen = Camera::Main()->ToScreen(tube->node().position());
    const Vector2 place{seen.x, seen.y};
    // A point behind the camera can also yield a pixel within the screen, so the depth is checked
    // as well.
    EXPECT_TRUE(seen.z > 0 && (Rect{0, 0, 1600, 720}.Contains(place)));
    // Compares with the tubes seen so far, which covers each pair once. Two tubes 60 pixels apart
    // would fail against the 72 of a finger.
    for (const Vector2 other : tubes) EXPECT_GE((place - other).Length(), Finger);
    tubes.push_back(place);
  }
  // Without enough tubes the loop above would prove little, and with none it would pass.
  EXPECT_GE(tubes.size(), 4u);
}

}  // namespace
