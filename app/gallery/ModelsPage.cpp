/*
 * Builds the gallery page for the three model tests, each a section with a view for the picture, a
 * button and a line for the status. The test component is added to the section last, when the
 * parts it refers to exist.
 */
#include "app/gallery/ModelTests.h"
#include "app/gallery/Pages.h"
#include "app/gallery/Specimens.h"
#include "engine/scene/Scene.h"

namespace Quelt::UI::Pages {

using Factory = QueltUIFactory;

namespace {

template <class Test>
void Add(Node& sheet, const char* name) {
  Node& section = Specimens::Section(sheet, std::string("models.") + name);
  Specimens::Caption(section, std::string("models.") + name + ".about");
  Node& row = Specimens::Row(section, 20);
  Box& frame = Factory::Rect(row, "View");
  Factory::Size(frame, 360, 260);
  TextureImage& view =
      frame.node().Add<TextureImage>([](TextureImage& made) { made.SetColor({0.5f, 0.55f, 0.6f, 0.2f}); });
  Node& side = Specimens::Column(row);
  QueltButton& pick = Specimens::Try(side, "models.pick", {});
  Label& status = Specimens::Literal(side, "");
  // ModelTest::OnCreate connects the button, so the parts are handed over here, in the function
  // given to Add. The spawn point stays empty, and Place then leaves the model's parent and pose
  // as they are.
  section.Add<Test>([&](Test& test) {
    test.pickButton = pick;
    test.statusText = status;
    test.view = view;
  });
}

}  // namespace

void Models(Node& sheet) {
  Add<GlbHeaderRewriterTestController>(sheet, "header");
  Add<GlbNormalizerTestController>(sheet, "normal");
  Add<GlbRawSpawnTestController>(sheet, "raw");
}

}  // namespace Quelt::UI::Pages
