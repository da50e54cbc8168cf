// Copies that scripts make on the device of somebody who may only play.
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/support/app/OwnSpace.h"

// A copy made by CloneObjectAt has to show the film of its original, though this visitor may only
// play. The saved row's randomNumber, 77, is the name under which SpaceVisit::Element finds that
// film.
TEST(PlayedCopies, ShowTheSameFile) {
  OwnSpace space(OwnSpace::Texts(1));
  const std::string film = space.service.address() + "/files/0123456789abcdef0123456789abcdef/rising.mp4";
  TP level = OwnSpace::Texts(1);
  TPDocument& row = level.Documents.emplace_back();
  row.Type = "VID";
  row.Titre = "Film";
  row.Fichier = film;
  row.Added = "1";
  row.randomNumber = "77";
  row.ScaleX = row.ScaleY = row.ScaleZ = "1";
  space.Save(level);
  space.service.letsOnlyPlay = true;
  ASSERT_TRUE(space.Enter());
  ASSERT_EQ(SpaceVisit::Element("77").spawnedLink, film);
  Task<Ref<Node>> copying = SpaceVisit::Element("77").CloneObjectAt({2, 1, 2}, true);
  ASSERT_TRUE(space.Until([&] { return copying.Done(); }));
  ASSERT_TRUE(copying.Result());
  const auto& copy = *copying.Result()->Get<RuntimeMadeObject>();
  // The link may reach the copy later than the copying ends, hence the wait.
  EXPECT_TRUE(space.Until([&] { return copy.spawnedLink == film; }, 5)) << copy.spawnedLink;
  EXPECT_TRUE(copy.MadeByPlay());
}
