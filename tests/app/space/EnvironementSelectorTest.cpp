/*
 * Checks that the chosen surroundings are the same for everybody in a room, with the other people
 * running as processes of their own. Company starts this same executable again with QUELT_PERSON
 * set, and the test, finding that variable, becomes KeepCompany instead. There the child publishes
 * its currentEnv as the player property "sees", which Seen gathers in mila's process. A child ends
 * once mila is gone. The second test needs no room and looks at the panel on a bare Stage.
 */
#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/wait.h>

#include <sstream>

#include "app/network/Multiplayer.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/room/WorldScene.h"
#include "app/space/surroundings/EnvironementSelector.h"
#include "engine/physics/Collider.h"
#include "tests/support/app/Visitor.h"

namespace {

// The world has three surroundings to choose from.
void AddChoice() {
  Scenes::Add("GeneralScene", [](Scene& scene) {
    BuildWorldScene(scene);
    Node& choice = scene.Add("Choice");
    // Each process builds this scene for itself, so the view needs one fixed number by which they
    // all mean the same object.
    choice.Add<NetView>().view().SetId(700);
    choice.Add<EnvironementSelector>([&](EnvironementSelector& made) {
      for (const char* name : {"Forest", "Beach", "Cave"}) made.envs.push_back({name, choice.AddHiddenChild(name)});
    });
  });
}
EnvironementSelector& Choice() { return *Scenes::Find("Choice")->Get<EnvironementSelector>(); }

void Enter(Visitor& visitor) {
  // Must come before the studio is entered, or the scene would be built without the node that
  // Choice() dereferences.
  AddChoice();
  ASSERT_TRUE(visitor.EnterStudio());
}

// Tells what he sees, and goes when mila does.
void KeepCompany(const char* invitation) {
  std::istringstream words(invitation);
  std::string name, address, certificate;
  // The three parts are split at white space, so none of them may contain any.
  words >> name >> address >> certificate;
  Visitor::Elsewhere = Online::Place{address, certificate};
  Visitor visitor(name);
  Enter(visitor);
  std::string told;
  visitor.Until(
      [&] {
        RoomClient& client = Multiplayer::Client();
        const std::string& sees = Choice().currentEnv;
        // Sends only changes. Since told begins empty, the first look already sends "Empty".
        if (std::exchange(told, sees) != sees) client.SetProperties(client.me(), {{"sees", sees}});
        return !client.room() || std::ranges::none_of(client.room()->players, [](auto& one) {
          return one.second->nickname == "mila" && !one.second->inactive;
        });
      },
      120);
}

// Somebody else, at a program of their own: it is this test that says what they do there.
class Company {
 public:
  explicit Company(const std::string& name) {
    std::string person =
        "QUELT_PERSON=" + name + " " + Visitor::Service().address() + " " + Visitor::Service().Certificate().string();
    std::vector<char*> settings{person.data()};
    for (char** one = environ; *one; ++one) {
      // Google Test reads GTEST_ variables, so sharding or a report file set for the parent would
      // otherwise apply to the child too.
      if (!std::string_view(*one).starts_with("GTEST_")) settings.push_back(*one);
    }
    settings.push_back(nullptr);
    // The filter spells out the name of the test below and has to change along with it.
    const char* words[] = {"test-app", "--gtest_filter=EnvironementSelector.EverybodySeesTheSameAlsoWhoComesLater",
                           "--gtest_brief=1", nullptr};
    EXPECT_EQ(posix_spawn(&process_, "/proc/self/exe", nullptr, nullptr, const_cast<char**>(words), settings.data()),
              0);
  }
  Company(const Company&) = delete;
  ~Company() { waitpid(process_, nullptr, 0); }

 private:
  pid_t process_ = -1;
};

// What the others tell that they see.
std::multiset<std::string> Seen() {
  std::multiset<std::string> seen;
  for (auto& [actor, player] : Multiplayer::Client().room()->players) {
    const std::string* sees = player->properties.Get<std::string>("sees");
    // Someone who has not told anything still counts, so a comparison with {"Empty"} holds only
    // when exactly one other is there and has spoken.
    if (!player->local && !player->inactive) seen.insert(sees ? *sees : "nothing yet");
  }
  return seen;
}

}  // namespace

TEST(EnvironementSelector, EverybodySeesTheSameAlsoWhoComesLater) {
  if (const char* invitation = getenv("QUELT_PERSON")) return KeepCompany(invitation);
  // Declared before mila so that they are destroyed after her: each destructor waits for its
  // child, and the child stays as long as she does.
  std::optional<Company> jonas, hisPhone;
  Visitor mila;
  Enter(mila);
  jonas.emplace("jonas");
  ASSERT_TRUE(mila.Until([] { return Seen() == std::multiset<std::string>{"Empty"}; }, 60));
  const Vector3 stood = PlayerMovement::Instance()->node().position();
  Choice().SelectEnvironement("Forest");
  EXPECT_TRUE(mila.Until([] { return Seen() == std::multiset<std::string>{"forest"}; }));
  EXPECT_LT(Distance(PlayerMovement::Instance()->node().position(), stood), 0.1f) << "nothing is in the way";
  Node& hut = Choice().envs[1].envObject->AddChild("Hut");  // it comes where she stands
  hut.SetPosition(stood);
  // The box reaches from the floor to 2 metres and 0.7 to each side of where she stood. Hence more
  // than 0.7 is beside it, and a height within 0.2 is not its roof.
  hut.Add<Collider>([](Collider& made) { made.SetBox(Up, {1.4f, 2, 1.4f}); });
  // Case does not matter in the choice: this finds "Beach" and is kept as "beach".
  Choice().SelectEnvironement("BEACH");
  EXPECT_TRUE(
      mila.Until([&] { return Choice().currentEnv == "beach" && Seen() == std::multiset<std::string>{"beach"}; }));
  const Vector3 stands = PlayerMovement::Instance()->node().position();
  EXPECT_GT(Distance(stands, stood), 0.7f) << "beside it";
  EXPECT_NEAR(stands.y, stood.y, 0.2f) << "on the floor, not on the roof";
  for (const auto& one : Choice().envs) EXPECT_EQ(one.envObject->active(), one.envName == "Beach") << one.envName;

  Choice().SelectEnvironement("Desert");  // which nobody has
  // A second process under the same name is a player of its own, so "beach" is expected twice. It
  // joins after the choice and must still learn of it.
  hisPhone.emplace("jonas");
  EXPECT_TRUE(mila.Until([] { return Seen() == std::multiset<std::string>{"beach", "beach"}; }, 60))
      << testing::PrintToString(Seen());
  EXPECT_EQ(Choice().currentEnv, "beach");
}

TEST(EnvironementSelector, APanelIsOnlyThereWhereThereIsAChoice) {
  Stage stage(StartQuelt);
  Node& place = stage.Add("Place");
  place.Add<NetView>();
  for (bool choice : {false, true}) {
    Button& open = stage.Add("Open").AddHiddenChild("Button").Add<Button>();
    EnvironementSelector& selector = place.Add<EnvironementSelector>([&](EnvironementSelector& made) {
      if (choice) made.envs = {{"Forest", place.AddHiddenChild("Forest")}};
    });
    auto& panel = stage.Add("Panel").Add<EnvironementSelectorUI>([&](EnvironementSelectorUI& made) {
      made.selector = selector;
      made.envBtn = open;
    });
    // The button starts hidden and the panel shows it only while frames run, so one has to pass
    // before the check.
    stage.Frame();
    EXPECT_EQ(open.node().active(), choice);
    panel.SelectEnvironement("FOREST");
    EXPECT_EQ(selector.currentEnv, choice ? "forest" : "Empty");
  }
}
