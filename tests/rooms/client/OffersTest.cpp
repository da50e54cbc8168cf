// What people may place in a room of a scene that they can't edit.
#include "tests/rooms/House.h"

namespace {

const std::string Chair = "quelt://here/files/c/chair.glb", Elsewhere = "https://elsewhere.org/files/c/chair.glb";

struct Thing {
  std::string made = "SceneMaker/GameObjectPrefab", file = {}, record = "{}";
};

// A thing as another device has it.
struct Seen final : Object {
  Seen(RoomClient& client, int32_t id) : view(Make<RoomView>(client)) {
    view->calls.Add("RPC_Photon_Props_and_spawn", this, &Seen::Describe);
    view->SetId(id);
  }
  void Describe(const std::string&, const std::string&, const std::string&, const std::string&) { described = true; }
  Own<RoomView> view;
  bool described = false;
};

// User 1 edits scene 7, the others play there. A chair is saved in it.
struct OffersTest : HouseTest {
  Guest *ada = nullptr, *eve = nullptr;

  const Rights& table() const override { return Rights::Standard(); }
  void SetUp() override {
    HouseTest::SetUp();
    // Both users get the first right. The four after it go to user 1 alone, so Ada may make things
    // and Eve may only play.
    house_->rights = [](const std::string& user, int64_t) {
      const bool makes = user == "1";
      return RoomRights{true, makes, makes, makes, makes, false};
    };
    // Takes lock_ as Save and Reads do, so the room may ask from another thread than the test's.
    // An optional without a value stands for contents that nobody can tell.
    house_->rooms.offers = [this](int64_t scene) {
      EXPECT_EQ(scene, 7);
      std::lock_guard hold(lock_);
      ++reads_;
      return saved_;
    };
    for (auto [guest, user] : {std::pair(&ada, "1"), std::pair(&eve, "2")}) {
      *guest = &guests_.Add(user);
      (*guest)->patience = 0.05;
      (*guest)->Meet("scene:7", "scene-7-together-a");
      (*guest)->Connect(house_->url(), std::string("for ") + user);
      ASSERT_TRUE(guests_.Until([&] { return (*guest)->In(); }));
    }
  }
  void Save(std::optional<std::vector<std::string>> offers) {
    std::lock_guard hold(lock_);
    saved_ = std::move(offers);
  }
  int Reads() {
    std::lock_guard hold(lock_);
    return reads_;
  }
  // Says what any program could say. Answers whether the other one hears of the thing and of what it shows.
  bool Arrives(Guest& from, const Thing& thing) {
    // The guest who doesn't speak is the witness. Her echoes are counted before anything is sent,
    // so that an older echo can't end the wait below.
    Guest& other = &from == ada ? *eve : *ada;
    const int echoes = other.echoes;
    view_ = Make<RoomView>(*from.client);
    view_->SetId(from.client->AllocateViewId());
    const auto seen = Make<Seen>(*other.client, view_->id());
    other.heard.clear();
    from.client->Raise(Protocol::Spawned, RoomTable{{"photonviewid", view_->id()}, {"prefabname", thing.made}},
                       RoomClient::To::Others, RoomClient::Keep::Yes);
    view_->Call(CallTo::OthersKept, "play:RPC_Photon_Props_and_spawn", std::string("Thing"), thing.file,
                std::string("myobject"), thing.record);
    // The echo follows the thing on the same line. Once the other one hears it, whatever was let
    // through has come before it, so a refusal shows without waiting for a timeout.
    Guest::SayEcho(*from.client);
    EXPECT_TRUE(guests_.Until([&] { return other.echoes > echoes; }));
    // Both halves have to pass: the spawn, exactly once, and the call that describes it. A thing
    // that spawns while its description is held back has not arrived.
    return seen->described && std::ranges::count(other.heard, Protocol::Spawned, &RoomEvent::code) == 1;
  }
  Own<RoomView> view_;

 private:
  std::mutex lock_;
  std::optional<std::vector<std::string>> saved_{{Chair, "Harbour"}};
  int reads_ = 0;
};

TEST_F(OffersTest, PlayersPlaceOnlyWhatIsThere) {
  // Chair and Harbour pass because saved_ lists them; Castle isn't listed. An address inside the
  // record counts like the file itself, even nested in a list: a listed chair whose pages point
  // elsewhere is refused.
  const std::pair<Thing, bool> things[] = {
      {{.made = "PC/Player"}, true},
      {{.made = "PhysicsLabPrefabs/weight"}, true},                          // out of a dispenser
      {{.made = "SceneMaker/TextPrefab"}, true},                             // by a script
      {{.file = Chair, .record = R"({"Fichier":")" + Chair + "\"}"}, true},  // a copy
      {{.made = "Harbour"}, true},
      {{.made = "Castle"}, false},
      {{.file = Elsewhere}, false},
      {{.file = "file:///dev/zero"}, false},
      {{.file = Chair, .record = R"({"mtlfile":")" + Elsewhere + "\"}"}, false},
      {{.file = Chair, .record = R"({"pages":[{"url":")" + Elsewhere + "\"}]}"}, false},
  };
  for (const auto& [thing, passes] : things)
    EXPECT_EQ(Arrives(*eve, thing), passes) << thing.made << " " << thing.file << " " << thing.record;
}

TEST_F(OffersTest, WhatMakersBringCanBeCopiedWhateverBecomesOfIt) {
  const Thing fresh{.file = "https://a.example/files/f/fresh.glb"}, copy{.file = "quelt://here/files/f/fresh.glb"};
  EXPECT_FALSE(Arrives(*eve, fresh));
  EXPECT_TRUE(Arrives(*ada, fresh));
  // Takes the spawn and its calls out of what the room keeps. If Eve may still place the file,
  // even over a new line, it is because the room remembers that a maker brought it.
  ada->client->ForgetEvents(Protocol::Spawned, RoomTable{{"photonviewid", view_->id()}});
  view_->ForgetAllCalls();
  eve->client->line()->Break();
  ASSERT_TRUE(guests_.Until([&] { return eve->returns == 1; }));
  EXPECT_TRUE(Arrives(*eve, fresh));
  EXPECT_TRUE(Arrives(*eve, copy));
  EXPECT_FALSE(Arrives(*eve, {.file = Elsewhere}));
}

TEST_F(OffersTest, WhatIsSavedMeanwhileCanBeCopied) {
  const Thing table{.file = "quelt://here/files/t/table.glb"};
  // The refusal comes first, so that the success below is due to the newly saved list. The chair
  // is missing from that list and passes all the same.
  EXPECT_FALSE(Arrives(*eve, table));
  Save({{table.file}});
  EXPECT_TRUE(Arrives(*eve, table));
  EXPECT_TRUE(Arrives(*eve, {.file = Chair})) << "it was there";
  Save(std::nullopt);
  EXPECT_TRUE(Arrives(*eve, {.file = "quelt://here/files/u/unknown.glb"})) << "nobody can tell";
}

// A large scene takes long to read. That happens now and then, however much one places that isn't there.
TEST_F(OffersTest, TheSceneIsReadNowAndThen) {
  const double began = NetLoop::Now();
  const int before = Reads();
  for (int i = 0; i < 4; ++i) EXPECT_FALSE(Arrives(*eve, {.file = Elsewhere + std::to_string(i)}));
  // If the four tries together take less than OffersEvery, the fraction stays below 1 and a single
  // read is allowed. Each further full OffersEvery allows one more.
  EXPECT_LE(Reads() - before, 1 + (NetLoop::Now() - began) / Room::OffersEvery);
}

}  // namespace
