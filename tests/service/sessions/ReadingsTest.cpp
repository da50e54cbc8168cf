/*
 * Checks that what a learner has read is merged within a session, can be seen by the host, and
 * carries over to the next session of the same room. The fixture supplies the room's guests, while
 * Keep writes one section and Sections counts those that come back.
 */
#include "tests/service/Visitor.h"

namespace {

// Ada hosts, Bob and Eve learn.
struct ReadingsTest : AdaAndBob {
  Visitor eve{backend};
  std::string scene, room;

  void SetUp() override {
    eve.Register("eve");
    const std::string space = TextOf(ada.Post("/tps/add", {{"Titre", "Harbour"}, {"See", 1}}), "id");
    scene = TextOf(ada.Post("/scenes/add", {{"idTp", space}, {"Titre", "Quay"}}), "id");
    room = "scene-" + scene + "-together-a1";
    // Looks at the members on each call, so the room's name may be set before or after.
    backend.guests = [this](const std::string& name) {
      return name == room ? std::optional(std::vector{ada.id, bob.id, eve.id}) : std::nullopt;
    };
  }
  std::string Open() const {
    return TextOf(ada.Post("/Sessions/open", {{"room", room}, {"sceneId", scene}})["data"], "id");
  }
  static std::string Of(const std::string& session, const Visitor& who) {
    return "/Sessions/reading/" + session + "/" + std::to_string(who.id);
  }
  static int Keep(const Visitor& who, const std::string& route, const char* section, float seconds) {
    who.Post(route, {{"docs", {{"pdf:7", {{"r", {section}}, {"t", seconds}, {"o", "2026-01-01T10:00:00Z"}}}}}});
    return who.status;
  }
  static size_t Sections(const Visitor& who, const std::string& route) {
    return PartOf(PartOf(PartOf(who.Get(route)["data"], "docs"), "pdf:7"), "r").size();
  }
};

}  // namespace

TEST_F(ReadingsTest, AreWrittenByTheReaderSeenByHostsAndGoOnInTheNextSession) {
  const std::string first = Open();
  EXPECT_EQ(Keep(bob, Of(first, bob), "p1", 9), 200);
  EXPECT_EQ(Keep(bob, Of(first, bob), "p2", 4), 200);  // by another device: neither is lost
  EXPECT_EQ(Keep(eve, Of(first, bob), "p3", 4), 403);
  EXPECT_EQ(Sections(ada, Of(first, bob)), 2u);
  eve.Get(Of(first, bob));
  EXPECT_EQ(eve.status, 403);

  ada.Post("/Sessions/end/" + first, Json::object());
  const std::string next = Open();
  // If the same session came back, the counts below would prove nothing about carrying over.
  ASSERT_NE(first, next);
  EXPECT_EQ(Sections(bob, Of(next, bob)), 2u);
  // The two sections belong to the session before, so this one has none of its own yet.
  EXPECT_EQ(Sections(bob, Of(next, bob) + "?only=session"), 0u);
  Keep(bob, Of(next, bob), "p4", 3);  // before his program had asked
  // The first write here adds to the earlier two sections instead of hiding them.
  EXPECT_EQ(Sections(bob, Of(next, bob)), 3u);
  EXPECT_EQ(Sections(bob, Of(next, bob) + "?only=session"), 1u);
}
