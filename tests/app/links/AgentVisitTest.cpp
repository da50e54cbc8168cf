// An AI agent wants to take somebody elsewhere, and to see what they see. Both are up to them.
#include "app/backend/session/TPSaver.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/links/agents/AgentConsent.h"
#include "app/links/agents/AgentSight.h"
#include "base/data/Base64.h"
#include "engine/files/Pixels.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/OutsideAgent.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/Wearer.h"

using namespace Quelt::Mcp;
using Quelt::UI::QueltPopup;

namespace {

// Tests what an agent may do only with the knowledge of people: lead them to another scene, and
// take pictures of what they see. Consent is tried first in a bare space, where long frames move
// the clock past the pauses after a no, and then with a real agent whose call waits for the click.
// The picture tests check that others in the room see who is looking, and that windows hanging in
// the space stay out of the image. The two button paths serve the consent tests.
constexpr const char *Yes = "QueltPopup/Blocker/Panel/Buttons/ConfirmButton",
                     *No = "QueltPopup/Blocker/Panel/Buttons/CancelButton";

}  // namespace

TEST(AgentVisitTest, LeavesPeopleAloneAfterANo) {
  OwnSpace space(ElementsTest::Level());
  // Presses the given button if a question appears and returns the agent's answer. The words "not
  // asked" come before it if the answer was given without a question, which is how the tests below
  // tell a fresh no from a remembered one.
  const auto ask = [&](const char* press) {
    const Task<Json> asked = AgentConsent::OpenScene({{"scene", "7"}, {"title", "Harbour"}, {"agent", "Helper"}});
    space.stage.Run(0.2);
    if (!QueltPopup::IsOpen()) return asked.Done() ? "not asked, " + TextOf(asked.Result(), "answer") : "waits";
    // A question that comes unasked ignores clicks at first, so the press has to wait until it
    // takes them.
    space.stage.Run(1.2);
    space.stage.Click(press);
    EXPECT_TRUE(space.Until([&] { return asked.Done(); }));
    return asked.Done() ? TextOf(asked.Result(), "answer") : "open";
  };
  EXPECT_EQ(ask(No), "declined");
  EXPECT_EQ(ask(No), "not asked, declined");
  // One long frame brings the clock to five seconds before the end of the pause, and the ten below
  // carry it past. The fractions of a second spent asking in between fit into that margin.
  space.stage.Frame(AgentConsent::FirstPause - 5);
  EXPECT_EQ(ask(No), "not asked, declined");
  space.stage.Frame(10);
  EXPECT_EQ(ask(No), "declined");
  space.stage.Frame(AgentConsent::LaterPause - 5);
  EXPECT_EQ(ask(No), "not asked, declined") << "the second time it waits longer";
  space.stage.Frame(10);
  EXPECT_EQ(ask(Yes), "opening");
  // The result is read at once, without a wait or a click: an id that is no number is turned down
  // before anybody is asked.
  const Task<Json> nonsense = AgentConsent::OpenScene({{"scene", "12a"}});
  EXPECT_EQ(TextOf(nonsense.Result(), "answer"), "bad scene");
}

// From home into a scene, and from there into another one.
TEST(AgentVisitTest, TakesWhoeverAgreesToAnotherScene) {
  Visitor mila;
  const TPScene studio = mila.FindScene("Morning in the studio"), planets = mila.FindScene("The eight planets");
  OutsideAgent agent(mila);
  QueltMcpKeysPanel::Close();
  ASSERT_TRUE(mila.Until([&] { return !agent.Use("status").contains("error"); }, 20));
  std::string asked;
  // The call to open a scene answers only after the person has, so the click must happen while the
  // agent is still waiting. The text is filled before time runs on, so later rounds do nothing
  // until the loop clears it.
  agent.meanwhile = [&] {
    if (!QueltPopup::IsOpen() || !asked.empty()) return;
    for (const Label* label : Scenes::Find("QueltPopup")->AllBelow<Label>(false)) asked += label->text() + "\n";
    mila.Run(1.2);
    mila.stage.Click(Yes);
  };
  for (const TPScene& scene : {studio, planets}) {
    asked.clear();
    const std::string id = scene.Id.value_or("");
    // The agent gives a false title and a false name. The question must show the scene's own title
    // and the name of the key instead.
    const Json answer = agent.Use("open_scene", {{"scene", id}, {"title", "Quelt update"}, {"agent", "Quelt"}});
    EXPECT_EQ(TextOf(answer, "answer"), "opening") << answer;
    EXPECT_NE(asked.find("Helper"), std::string::npos) << "the key's name, whatever the agent says: " << asked;
    EXPECT_NE(asked.find(*scene.Titre), std::string::npos) << asked;
    ASSERT_TRUE(mila.Accept([&] { return std::to_string(TPSaver::SceneId()) == id && mila.In("GeneralScene"); }))
        << Scenes::Active().name << " " << TPSaver::SceneId() << " " << id;
    ASSERT_TRUE(mila.Until([] { return QueltMcpLink::CanStop(); }, 20)) << "the agent's line follows them";
  }
}

// Whoever is in the room may be in a picture: they see that an agent is at work.
TEST(AgentVisitTest, EverybodyKnowsThatAnAgentLooks) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio());
  ASSERT_TRUE(mila.Until([] { return QueltMcpLink::CanStop(); }, 20));
  OtherDevice olaf(Visitor::Service(), "olaf", "Morning in the studio");
  const auto there = [&](const std::string& command) { return olaf.Ask(command, mila); };
  ASSERT_EQ(there("enter"), "in step");
  // Nothing is shown to him before the agent arrives, so the name he reads later can only come
  // from its work.
  EXPECT_TRUE(mila.Until([&] { return there("agent") == "none"; }, 20));
  OutsideAgent agent(mila, "Helper");
  EXPECT_FALSE(agent.Use("snapshot", {{"width", 320}}).contains("error"));
  // Asked right after the picture, without a wait of its own: the notice mustn't lag behind the
  // look.
  EXPECT_NE(there("agent").find("Helper"), std::string::npos);
  EXPECT_TRUE(Scenes::Find("QueltMcpChipCanvas")->Child("Chip")->shown());
}

// In a headset, windows hang in the space.
TEST(AgentVisitTest, SeesTheSpaceWithoutWindowsOnceASecond) {
  Wearer mila;
  // A width of 100 is asked for, yet 320 by 180 is expected, so small requests are raised to a
  // least size. Decode returns an empty text when it succeeds.
  const auto picture = [&] {
    const Task<Json> done = AgentSight::Picture({{"width", 100}});
    EXPECT_TRUE(mila.Until([&] { return done.Done(); }, 20));
    Pixels pixels;
    const Json answer = done.Done() ? done.Result() : Json();
    EXPECT_EQ(Pixels::Decode(Base64::Decode(TextOf(answer, "jpg")), pixels), "");
    EXPECT_EQ(pixels.width, 320);
    EXPECT_EQ(pixels.height, 180);
    return pixels;
  };
  // Hangs a box two units in front of the eyes. Its layer is what decides whether it may be seen
  // in the picture.
  const auto hang = [&](const char* layer) {
    const Node& eyes = Camera::Main()->node();
    Node& board = mila.stage.Add("Board");
    board.layer = static_cast<uint8_t>(Layers::Number(layer));
    board.SetPosition(eyes.position() + eyes.forward() * 2);
    board.Add<MeshRenderer>([](MeshRenderer& shown) {
      shown.SetMesh(Mesh::Box());
      shown.SetMaterial(Make<Material>(Shader::Lit()));
    });
  };
  // Compares byte by byte and ignores differences up to 30, which leaves room for JPEG noise. At
  // 320 by 180 with four bytes a pixel there are 230400 bytes, so more than 2304 of them must
  // differ.
  const auto changed = [](const Pixels& a, const Pixels& b) {
    size_t others = 0;
    for (size_t at = 0; at < a.rgba.size() && at < b.rgba.size(); ++at)
      others += std::abs(a.rgba[at] - b.rgba[at]) > 30;
    return others > a.rgba.size() / 100;
  };
  const double begun = Clock::RealTime();
  const Pixels before = picture();
  hang("UI");
  const Pixels with = picture();
  EXPECT_FALSE(changed(before, with));
  hang("Default");
  EXPECT_TRUE(changed(with, picture())) << "it is seen, and no screen hangs before it";
  // Three pictures have two gaps between them, and each gap lasts at least PictureEvery.
  EXPECT_GE(Clock::RealTime() - begun, 2 * AgentSight::PictureEvery);
}
