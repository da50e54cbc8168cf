// People whom somebody puts into a room to say a few things.
#include "app/Start.h"
#include "app/activity/motions/CharacterMotion.h"
#include "app/activity/talkers/NPC_Creator.h"
#include "app/activity/talkers/NPC_UI_Manager.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/FaceDisc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/people/moving/PlayerMovement.h"
#include "content/people/FaceExpression.h"
#include "engine/scene/Scene.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/OwnSpace.h"

using namespace Quelt::Creator;
using Quelt::UI::QueltPopup;

namespace {

// Null until she is in the room, so it can be asked again and again while waiting.
NPC_Creator* Zoe() {
  Node* node = Scenes::Find("NPC_Zoe");
  return node ? node->Get<NPC_Creator>() : nullptr;
}

// One makes her in the window; who comes later meets her too.
TEST(Talkers, ArePutIntoTheRoomForEverybody) {
  OwnSpace space(OwnSpace::Texts(1));
  ASSERT_TRUE(space.Enter());
  QueltEditRail::OpenTool("talkers");
  space.stage.Run(0.3);
  space.stage.Click("Look2");
  // The button is there at once but stays off until the look has come; only then does a click on
  // it count.
  auto& use = space.stage.Find("NpcLookPicker/Footer").children()[0]->Need<QueltButton>();
  EXPECT_FALSE(use.interactable()) << "her look is on its way";
  ASSERT_TRUE(space.Until([&] { return use.interactable(); }));
  space.stage.Click(use.node());
  space.stage.Run(0.3);
  space.stage.TypeInto("NpcFields/npc.name/Field", "Zo");
  // Kept for later: the same button is clicked again once the name is long enough.
  Node& create = *space.stage.Find("Form/Footer").children()[1];
  space.stage.Click(create);
  // "Zo" has two letters and three are needed, so the window stays and nobody is made.
  EXPECT_TRUE(NPC_UI_Manager::IsOpen()) << "the name is too short";
  space.stage.Click("NpcCreator/Card/Head/Close");
  space.stage.Run(0.3);
  ASSERT_TRUE(QueltPopup::IsOpen()) << "what she has written would be gone";
  // Escape answers only the question. The window stays open with "Zo" still in its field.
  space.stage.Press(Key::Escape);
  space.stage.Run(0.3);
  // Typing goes on behind what is there, so the name is now "Zoe".
  space.stage.TypeInto("NpcFields/npc.name/Field", "e");
  space.stage.TypeInto("Message/Field", "Welcome aboard!");
  space.stage.Run(0.5);
  space.stage.Click(create);
  ASSERT_FALSE(NPC_UI_Manager::IsOpen()) << space.stage.Find("Form/Wrong").Get<Label>()->text();
  // She is in the room before her body is, so both are waited for.
  ASSERT_TRUE(space.Until([] { return Zoe() && Zoe()->Body(); }));
  PlayerMovement::Instance()->changeMyPosition(Zoe()->node().position() + Forward * 1.5f);
  EXPECT_TRUE(space.Until([] { return Zoe()->IsTalking(); }, 5)) << "to whoever comes near";

  // Another device that enters only now: it can know her only through the service, not from this
  // one's scene.
  OtherDevice later(space.service.address(), space.scene);
  const auto there = [&](const char* command) { return later.Ask(command, space); };
  ASSERT_EQ(there("enter"), "there");
  // Her words must have arrived as well, not just her name.
  EXPECT_TRUE(space.Until([&] { return there("talker Zoe") == "Welcome aboard!"; }, 10)) << there("talker Zoe");
}

TEST(Talkers, DontStandInOneAnother) {
  OwnSpace space(OwnSpace::Texts(1));
  ASSERT_TRUE(space.Enter());
  std::vector<Vector3> places;
  // Both are made in the same way without anybody moving in between, so nothing but the program
  // itself keeps them apart.
  for (const char* name : {"Zoe", "Emil"}) {
    QueltEditRail::OpenTool("talkers");
    space.stage.Run(0.4);
    space.stage.Click("Look2");
    auto& use = space.stage.Find("NpcLookPicker/Footer").children()[0]->Need<QueltButton>();
    ASSERT_TRUE(space.Until([&] { return use.interactable(); }));
    space.stage.Click(use.node());
    space.stage.Run(0.4);
    space.stage.TypeInto("NpcFields/npc.name/Field", name);
    space.stage.TypeInto("Message/Field", "Welcome aboard!");
    space.stage.Run(0.5);
    space.stage.Click(*space.stage.Find("Form/Footer").children()[1]);
    const auto made = [&] { return Scenes::Find(std::string("NPC_") + name); };
    // The place is noted only once the body is there.
    ASSERT_TRUE(space.Until([&] { return made() && made()->Get<NPC_Creator>()->Body(); }));
    places.push_back(made()->position());
  }
  EXPECT_GT(Distance(places[0], places[1]), 0.5f);
}

TEST(Talkers, MustHaveSomethingToSay) {
  const NPC_Data whole{.npc_Name = "Zoe", .messages = {{"Hello"}}, .avatarURL = "quelt:visitor"};
  EXPECT_EQ(NPC_UI_Manager::CheckFields(whole), "");
  struct Row {
    const char* key;
    void (*spoil)(NPC_Data&);
  };
  // Each row spoils a good talker in one way and names the complaint that must follow. The second
  // lacks both look and messages, and the look is named first. In the last, one good message
  // doesn't make up for one that is too short.
  for (const Row& row : {Row{"npc.nameShort", [](NPC_Data& data) { data.npc_Name = "Zo"; }},
                         {"npc.needLook", [](NPC_Data& data) { data.avatarURL.clear(), data.messages.clear(); }},
                         {"npc.needMessage", [](NPC_Data& data) { data.messages.clear(); }},
                         {"npc.messagesShort", [](NPC_Data& data) { data.messages.push_back({"No"}); }}}) {
    // A fresh copy for each row, so that no fault is carried into the next.
    NPC_Data data = whole;
    row.spoil(data);
    EXPECT_EQ(NPC_UI_Manager::CheckFields(data), QueltLoc::Get(row.key, {"3"}));
  }
}

// A mood lies over what the rest of the face does, and leaves nothing behind.
TEST(FaceExpressions, AddToWhatTheFaceDoes) {
  Stage stage;
  auto mesh = Make<Mesh>();
  mesh->shapes.resize(1);
  mesh->shapes[0].name = "mouthSmile";
  Node& body = stage.Add("Body");
  auto& skin = body.Add<SkinnedRenderer>([&](SkinnedRenderer& made) { made.SetMesh(mesh); });
  FaceExpression& face = FaceExpression::Of(body);
  face.Show(FaceExpression::Happy);
  // The mood comes on gradually, so it gets a second to reach its full weight.
  stage.Run(1);
  EXPECT_FLOAT_EQ(skin.Weight(0), 100);
  skin.SetWeight(0, 20);  // it speaks
  stage.Frame();
  // The mood's 100 is added to the 20 from speaking. If it replaced that, the mouth would stand
  // still.
  EXPECT_FLOAT_EQ(skin.Weight(0), 120);
  skin.SetWeight(0, 0);
  face.Show(FaceExpression::Neutral);
  stage.Run(1);
  // With speech and mood both over, nothing of the 100 may be left in the weight.
  EXPECT_FLOAT_EQ(skin.Weight(0), 0);
}

// Hands out a picture that is already there in the form of a task, as FaceDisc::FaceOf needs it.
Task<Own<Sprite>> Taken(Own<Sprite> picture) { co_return picture; }

// It doesn't beam beside sad words.
TEST(FaceExpressions, AreSeenOnThePictureBesideWhatTheySay) {
  Stage stage(StartQuelt);
  FaceExpression& face = FaceExpression::Of(stage.Add("Body"));
  std::map<FaceExpression::Mood, Own<Sprite>> pictures;
  // One picture for each mood. They look alike, but each is an object of its own, which is what
  // the comparisons below go by.
  for (const auto mood : {FaceExpression::Neutral, FaceExpression::Sad, FaceExpression::Surprised})
    pictures[mood] = Make<Sprite>(Make<Texture>(Pixels(1, 1)));
  *FaceDisc::FaceOf = [&](const std::string&, FaceDisc::Looks looks) -> FaceDisc::Picture {
    // Only who asks for the face as it is in the room gets the mood; everybody else gets the
    // neutral one.
    const auto mood = looks == FaceDisc::Looks::AsInRoom ? face.Shown() : FaceExpression::Neutral;
    // The picture is chosen when the face is asked for, so a later mood shows only if the disc
    // asks again.
    return [picture = pictures[mood]] { return Taken(picture); };
  };
  Node& canvas = CreatorUI::Canvas("Lines").node();
  FaceDisc &says = FaceDisc::Add(canvas, 48), &onMap = FaceDisc::Add(canvas, 24);
  const auto shown = [](const FaceDisc& disc) { return disc.node().Child("Picture")->Get<Image>()->sprite(); };
  face.Show(FaceExpression::Sad);
  says.ShowSpeaking("Emil");
  onMap.Show("Emil");
  EXPECT_EQ(shown(says), pictures[FaceExpression::Sad]);
  face.Show(FaceExpression::Surprised);
  // Nothing was shown anew: the disc beside the words follows the face by itself.
  EXPECT_EQ(shown(says), pictures[FaceExpression::Surprised]);
  // The disc on the map shows the same person but keeps its neutral picture.
  EXPECT_EQ(shown(onMap), pictures[FaceExpression::Neutral]);
}

// Both move the same lid: one eye would stay half open, and the other be torn.
TEST(FaceExpressions, LetTheEyesCloseWhileTheyBlink) {
  Stage stage;
  auto mesh = Make<Mesh>();
  // The order gives the indices used below: 0 is the blink, 1 the left eye, 2 the right.
  for (const char* name : {"eyeBlink", "eyeWideLeft", "eyeWideRight"}) mesh->shapes.emplace_back().name = name;
  Node& body = stage.Add("Body");
  auto& skin = body.Add<SkinnedRenderer>([&](SkinnedRenderer& made) { made.SetMesh(mesh); });
  FaceExpression::Of(body).Show(FaceExpression::Thinking);
  stage.Run(1);
  const float left = skin.Weight(1), right = skin.Weight(2);
  // This mood opens one eye wider and narrows the other, so a blink on top would close them
  // unequally.
  EXPECT_GT(left, 0);
  EXPECT_LT(right, 0);
  skin.SetWeight(0, 100);
  stage.Frame();
  // While the lid is fully closed the mood lets go of both eyes, and within a single frame, as a
  // blink is short.
  EXPECT_FLOAT_EQ(skin.Weight(1), 0);
  EXPECT_FLOAT_EQ(skin.Weight(2), 0);
  skin.SetWeight(0, 0);
  stage.Frame();
  // The mood was only held back: it returns at its full weight with the next frame, without
  // building up again.
  EXPECT_FLOAT_EQ(skin.Weight(1), left);
  EXPECT_FLOAT_EQ(skin.Weight(2), right);
}

}  // namespace
