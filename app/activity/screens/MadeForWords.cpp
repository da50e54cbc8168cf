/*
 * Gives a newly landed thing a screen where its lettering is. Boot listens for landings,
 * OfferWords decides whether the thing qualifies, and ScreenOn measures the lettering against the
 * thing to fill the block that is then written as a record.
 */
#include "app/activity/screens/MadeForWords.h"

#include "app/activity/screens/QueltObjectScreen.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/toolbox/QueltSpawnLanding.h"

namespace Quelt::Creator {

namespace {

// On that part of the thing's front.
ScreenBlock ScreenOn(const Node& face, const Node& thing) {
  // Places and sizes are shares of the thing's own box, measured from its centre. In a box 2 wide,
  // lettering 0.5 aside gives a picX of -0.25; lettering at half the depth gives a picZ of 0. The
  // least size keeps a flat thing from dividing by zero.
  const Bounds box = ScreenFace::LocalBounds(thing);
  const Vector3 size = Max(box.size(), One * ScreenFace::Least);
  const Matrix4 into = thing.world().Inverse() * face.world();
  const Vector3 aside = into.Point({}) - box.center();
  ScreenBlock block{.face = ScreenBlock::Front, .style = ScreenBlock::Paper};
  block.picX = -aside.x / size.x;
  block.picY = aside.y / size.y;
  block.picZ = 0.5f - aside.z / size.z;
  block.picSize = into.Direction(Right).Length() / size.x;
  block.picH = into.Direction(Up).Length() / size.y;
  ScreenLine line{.size = ScreenLine::Large};
  line.text.Set(UI::QueltLoc::Get("objects.text.default"));
  block.content.lines = {line};
  return block;
}

void OfferWords(RuntimeMadeObject& thing) {
  const Node* face = thing.node().Find(QueltSpawnLanding::Lettering);
  // Things without lettering are left alone, and so is one that already has a screen, whose words
  // would be overwritten.
  if (!face || thing.node().Get<QueltObjectScreen>()) return;
  // Stays in force to the end of the function, and so covers the write.
  const QueltEditRecorder::Quietly partOfPlacingIt;
  QueltRecords::Write(thing, QueltObjectScreen::Kind, Record::ToTree(ScreenOn(*face, thing.node()), Record::Blocks));
  if (QueltInspectorTabs::Selected() == &thing) QueltInspectorTabs::OpenSoon(QueltObjectScreen::Kind);
}

}  // namespace

void MadeForWords::Boot() { QueltSpawnLanding::Landed->Listen(&OfferWords); }

}  // namespace Quelt::Creator
