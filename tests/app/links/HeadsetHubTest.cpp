/*
 * Sends a headset orders as JSON and checks what its wearer then sees, what it reports back and
 * which pictures it casts. An order waits in a queue until the frames of the stage take it, so
 * most checks come after the stage has run. Results are read from the overlay below the main
 * camera, from the last status, or from the list of pictures. Most tests drive a LedHeadset, whose
 * pairing code and viewers they set by hand; the last one takes a person from the first screen
 * into a scene and back.
 */
#include <gtest/gtest.h>

#include "app/activity/stage/HeadsetCinema.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/QueltGraphicsTier.h"
#include "app/network/Multiplayer.h"
#include "engine/interface/graphics/Label.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "headsets/pictures/VideoDecoder.h"
#include "headsets/pictures/VideoEncoder.h"
#include "tests/support/app/LedHeadset.h"

using namespace Quelt::UI;

namespace {

// Ends each label's text with a bar, so that a search can tell where one label stops. A node that
// is missing or hidden gives no words, so finding a text here proves that its panel is shown as
// well.
std::string Words(Node* node) {
  std::string all;
  if (!node || !node->shown()) return all;
  for (Label* label : node->AllBelow<Label>()) all += label->text() + "|";
  return all;
}
// Looks below whichever camera is the main one at the moment. After a change of camera a part is
// thus found only if the overlay has moved along. A part may hang on the overlay itself or below
// "Own".
Node* Overlay(const char* part) {
  Node* overlay = Camera::Main()->node().Child("Hub overlay");
  if (!overlay) return nullptr;
  Node* own = overlay->Child("Own");
  Node* found = overlay->Child(part);
  return found ? found : own->Child(part);
}
// As the arms of a body are, which the headset moves once the body's own motion is through.
class ArrivesLate final : public Component {
 public:
  static constexpr int Order = 120;
  Vector3 place;
  // Within a frame it is 100 too low until the late step puts it right. A picture taken before
  // that step would lack the red sphere.
  void OnFrame() override { node().SetPosition(place - Up * 100); }
  void OnLateFrame() override { node().SetPosition(place); }
};
bool IsShown(const char* part) {
  Node* node = Overlay(part);
  return node && node->shown();
}

}  // namespace

TEST(HeadsetHubTest, IsNotThereWithoutItsService) {
  Stage first(StartQuelt);
  EXPECT_FALSE(Scenes::Find("QUELT Headset Hub"));
  EXPECT_FALSE(HubHeadsetAgent::Instance.Get());
}

TEST(HeadsetHubTest, ObeysAndReports) {
  LedHeadset led;
  // Four at a time.
  for (int level : {0, 1, 3, -2, 2, 1}) led.orders.push_back(WriteJson({{"t", "quelt.quality"}, {"level", level}}));
  while (led.orders.size() == 6) led.stage.Frame();
  // One round has taken 0, 1, 3 and -2, and left 2 and 1 in the queue. The choice stands at 1, so
  // neither 3 nor -2 has changed it.
  EXPECT_EQ(led.orders.size(), 2u);
  EXPECT_EQ(QueltGraphicsTier::Chosen(), 1);
  led.stage.Run(0.3);
  EXPECT_TRUE(led.orders.empty());
  // An order without a level gives the choice back to Auto.
  led.Order(R"({"t":"quelt.quality"})");
  EXPECT_EQ(QueltGraphicsTier::Chosen(), QueltGraphicsTier::Auto);

  // Nonsense harms nothing, and what follows it is done in the next round.
  for (const char* order : {"[1]", "{", R"({"t":"quelt.join"})", R"({"t":"quelt.join","scene":0})", R"({"t":"watch"})",
                            R"({"t":"quelt.pause","text":{"a":1}})", R"({"t":"Quelt.Pause"})"}) {
    led.Order(order);
  }
  EXPECT_FALSE(led.agent().overlay().Paused());

  // Blanks count as no text, so the default words appear.
  led.Order(R"({"t":"quelt.pause","text":"  "})");
  led.stage.Run(1.1);
  EXPECT_NE(Words(Overlay("Pause")).find(QueltLoc::Get("hub.pause.default")), std::string::npos);
  // The report is compared as one text, so a further key or another order of keys fails here. The
  // tier comes from Current(), as the choice was left at Auto above.
  EXPECT_EQ(led.last, R"({"fps":60,"inRoom":false,"paused":true,"quality":)" +
                          std::to_string(QueltGraphicsTier::Current()) + R"(,"terms":true,"worn":true})");
}

TEST(HeadsetHubTest, HoldsWhoIsPausedUntilTheyGoOn) {
  LedHeadset led;
  // The trigger gets through before the pause. Without this check the 0 further down could also
  // mean that the press never arrived.
  led.headset.hand(Hand::Right).trigger = 1;
  led.stage.Frame();
  EXPECT_EQ(Controller::Of(Hand::Right).trigger, 1);
  led.code = "004211";
  // Both this name and the pause text hold angle brackets, which must reach the wearer as they
  // were typed.
  led.pairer = "<b>Mila";
  led.Order(R"({"t":"quelt.pause","text":"Look at <me>"})");
  EXPECT_NE(Words(Overlay("Pause")).find("Look at <me>"), std::string::npos);
  EXPECT_FALSE(IsShown("Pairing")) << "the pause comes first";
  EXPECT_TRUE(QueltMoveLock::Held());
  led.stage.Frame();
  EXPECT_EQ(Controller::Of(Hand::Right).trigger, 0);

  // Another camera, as in another scene.
  Camera::Main()->node().tag = "";
  Node& eyes = led.stage.Add("Eyes");
  eyes.tag = "MainCamera";
  eyes.Add<Camera>();
  led.stage.Run(0.1);
  // The old camera has lost its tag, so the overlay must now be found below the new one.
  EXPECT_EQ(Camera::Main(), eyes.Get<Camera>());
  EXPECT_TRUE(IsShown("Pause"));
  // The camera goes away with whatever hangs on it, and for a moment there is no main camera. The
  // pause must outlast that and show up on the next one.
  DestroyNow(eyes);
  led.stage.Run(0.1);
  led.stage.Add("Next").tag = "MainCamera";
  led.stage.Find("Next").Add<Camera>();
  led.stage.Run(0.1);
  EXPECT_TRUE(IsShown("Pause"));

  led.Order(R"({"t":"quelt.resume"})");
  EXPECT_FALSE(IsShown("Pause"));
  // The code is shown in two groups of three and keeps its leading zeros. It has waited behind the
  // pause and comes up as soon as that ends.
  EXPECT_NE(Words(Overlay("Pairing")).find("004 211|" + QueltLoc::Get("hub.pair.for", {"<b>Mila"})), std::string::npos);
  EXPECT_FALSE(QueltMoveLock::Held());
  led.stage.Frame();
  EXPECT_EQ(Controller::Of(Hand::Right).trigger, 1);
  led.code.reset();
  led.viewers = 1;
  led.stage.Run(0.3);
  EXPECT_FALSE(IsShown("Pairing"));
  EXPECT_TRUE(IsShown("Watched"));
}

TEST(HeadsetHubTest, CastsWhatTheWearerSees) {
  LedHeadset led;
  // A red thing up to the left, far enough for both eyes.
  Camera& eyes = *Camera::Main();
  Node& thing = led.stage.Add("Red");
  // In the camera's own directions this is 3 to the left, 2 up and 5 ahead. The same three numbers
  // return below, where the pixel is worked out.
  const Vector3 place = eyes.node().world().Point({-3, 2, 5});
  thing.Add<ArrivesLate>([&](ArrivesLate& made) { made.place = place; });
  thing.SetLocalScale(One * 2.4f);
  auto& look = thing.Add<MeshRenderer>();
  look.SetMesh(Mesh::Sphere());
  // A copy is coloured, so that other things with this material keep their own colour.
  const Own<Material> red = Material::Of("Unlit/Color")->Copy();
  red->SetColor({1, 0, 0, 1});
  look.SetMaterial(red);
  led.code = "123456";  // right in the middle
  led.Order(R"({"t":"quelt.cast.start","w":1000,"h":600,"fps":5})");
  ASSERT_TRUE(led.stage.Until([&] { return !led.pictures.empty(); }));
  // Both sides are cut down to a multiple of 16: 1000 becomes 62 * 16 = 992, and 600 becomes 37 *
  // 16 = 592. A picture takes one and a half bytes for a pixel.
  EXPECT_EQ(led.pictures[0].size(), 992u * 592 * 3 / 2);
  led.pictures.clear();
  led.stage.Run(1);
  // Five pictures a second were asked for, but about ten arrive, as the rate is not let below
  // that.
  EXPECT_NEAR(static_cast<double>(led.pictures.size()), 10, 2) << "a second at the slowest rate there is";
  EXPECT_NEAR(static_cast<double>(led.time), 1.5e6, 0.5e6);

  // As a trainer sees it.
  using namespace Quelt::HeadsetHub;
  VideoEncoder encoder(992, 592, 10, 8);
  VideoDecoder decoder;
  VideoPicture seen;
  // The pictures come in the layout the encoder takes. Sending one through encoder and decoder
  // gives RGBA pixels that can be looked at.
  encoder.Encode(led.pictures.back(), 0, true,
                 [&](std::string_view unit, int64_t time, bool) { decoder.Decode(unit, time, seen); });
  const auto at = [&](double x, double y) {
    // Rows run from the top, and a pixel takes four bytes. The row length of 992 must match the
    // encoder above.
    return &seen.rgba[(static_cast<size_t>(y * seen.height) * 992 + static_cast<size_t>(x * seen.width)) * 4];
  };
  const float half = std::tan(HubCastSource::FieldOfView / 2 / ToDegrees);
  // Sideways offset over distance is 3 / 5, divided by the half width of the view at distance 1;
  // upward it is 2 / 5 by the half height. With a field of 90 degrees, half would be 1 and the
  // point would lie at about 0.32 across and 0.3 down.
  const uint8_t* there = at(0.5 - 0.5 * 3 / 5 / (half * 992 / 592), 0.5 - 0.5 * 2 / 5 / half);
  // The limits leave room for what compression does to the colour.
  EXPECT_GT(there[0], 230);
  EXPECT_LT(there[1] + there[2], 50);
  // One point lies on the other side and one lies below, so a mirrored or upturned picture would
  // show.
  for (auto [x, y] : {std::pair(0.8, 0.25), {0.2, 0.75}}) EXPECT_LT(at(x, y)[0], 100);
  const uint8_t *middle = at(0.5, 0.49), *beside = at(0.5, 0.2);
  EXPECT_NEAR(middle[1], beside[1], 40) << "the code is for the wearer alone";

  led.Order(R"({"t":"quelt.cast.stop"})");
  // Pictures that came before the stop are thrown away, so that any found later were made after
  // it.
  led.pictures.clear();
  led.stage.Run(0.5);
  EXPECT_TRUE(led.pictures.empty());
  EXPECT_FALSE(led.agent().cast().Running());
}

TEST(HeadsetHubTest, CastsTheRoomAgainWhenAFilmIsOver) {
  LedHeadset led;
  struct Holder final : Object {};
  const Own<Holder> film = Make<Holder>();
  using Quelt::Creator::HeadsetCinema;
  HeadsetCinema::Enter(film.Get(), true);
  ASSERT_TRUE(HeadsetCinema::On());
  // The cast starts while the film is on. Once that is over, its camera must take layers and
  // background from the main camera again.
  led.Order(R"({"t":"quelt.cast.start"})");
  HeadsetCinema::Leave(film.Get());
  led.stage.Run(0.5);
  const Camera &cast = *led.agent().cast().Eye(), &eyes = *Camera::Main();
  EXPECT_EQ(cast.layers, eyes.layers);
  EXPECT_EQ(cast.clear, eyes.clear);
}

// From the sign-in screen into a scene, and back again.
TEST(HeadsetHubTest, BringsItsWearerIntoAScene) {
  TestHub hub;
  Wearer mila;
  const TPScene scene = mila.FindScene("Morning in the studio");
  hub.orders.push_back(R"({"t":"quelt.scenes","find":"morning"})");
  EXPECT_TRUE(mila.Until([&] { return hub.status.contains("scenes"); }));
  const Json found = PartOf(PartOf(hub.status, "scenes"), "found");
  ASSERT_EQ(found.size(), 1u) << "trainers know names, and need numbers";
  EXPECT_EQ(std::to_string(IntOf(found[0], "id")), scene.Id);
  // No scene has this number, so the status must give a reason. The next order that succeeds has
  // to clear it.
  hub.orders.push_back(R"({"t":"quelt.join","scene":987654})");
  EXPECT_TRUE(mila.Until([&] { return !TextOf(hub.status, "refused").empty(); }, 10));
  hub.orders.push_back(R"({"t":"quelt.pause"})");
  EXPECT_TRUE(mila.Until([&] { return FlagOf(hub.status, "paused"); }, 10));
  EXPECT_TRUE(TextOf(hub.status, "refused").empty()) << "that was about another order";
  hub.orders.push_back(R"({"t":"quelt.resume"})");
  // Here the number goes out as text, which must do as well as the bare number above.
  hub.orders.push_back(WriteJson({{"t", "quelt.join"}, {"scene", scene.Id.value_or("")}}));
  EXPECT_TRUE(mila.Arrive());
  EXPECT_TRUE(mila.Until([&] { return FlagOf(hub.status, "inRoom"); }));
  EXPECT_EQ(TextOf(hub.status, "scene"), "Morning in the studio");
  EXPECT_EQ(TextOf(hub.status, "room"), Multiplayer::Client().room()->name);
  EXPECT_FALSE(hub.status.contains("login"));
  hub.orders.push_back(R"({"t":"quelt.lounge"})");
  EXPECT_TRUE(mila.Until([&] { return !FlagOf(hub.status, "inRoom", true); }));
}
