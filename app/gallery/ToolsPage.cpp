/*
 * Shows the file dialogs, pictures that open large, and two kinds of waiting. The dialogs hand a
 * path to Tell, which shows it as a toast. The pictures come from Landscape, and each frame is
 * itself the button that opens its picture. Both waits are routines of one component on the sheet,
 * started by the buttons in the busy panel.
 */
#include "app/gallery/Pages.h"
#include "app/gallery/Specimens.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/space/pictures/ViewImageOnClickManager.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Waits.h"

namespace Quelt::UI::Pages {

using Factory = QueltUIFactory;

namespace {

void Tell(const std::string& path) {
  // An empty path shows no toast.
  if (!path.empty()) QueltToasts::Success(path);
}

// Asks for its picture to be seen large.
struct Framed final : Button {
  Own<Sprite> picture;
  std::string caption;
  void Press() override { ViewImageOnClickManager::Show(picture, false, caption); }
};

// A panel that has to wait, and is given back.
struct Waiting final : Component {
  Ref<Node> panel;
  // The button that starts this lies inside the panel, so it is blocked with the rest until the
  // three seconds are over.
  Routine Wait() {
    auto& overlay = panel->Need<QueltBusyOverlay>();
    Group& group = panel->Need<Group>();
    overlay.SetEnabled(true);
    group.SetInteractable(false);
    co_await RealSeconds(3);
    group.SetInteractable(true);
  }
  Routine WaitForAll() {
    QueltPopup::Busy(QueltLoc::Get("common.working"), QueltLoc::Get("common.pleaseWait"));
    co_await RealSeconds(3);
    QueltPopup::Close();
  }
  // A button calls a plain method, so these two start the routines with Run.
  void Begin() { Run(Wait()); }
  void BeginAll() { Run(WaitForAll()); }
};

}  // namespace

void Tools(Node& sheet) {
  Node& files = Specimens::Section(sheet, "files");
  Specimens::Caption(files, "files.about");
  Node& dialogs = Specimens::Row(files);
  Specimens::Try(dialogs, "files.one",
                 [] { QueltFilePicker::ChooseFile([](const QueltFilePicker::Paths& paths) { Tell(paths.front()); }); });
  Specimens::Try(dialogs, "files.pictures", [] {
    // Several files may be chosen, but only the first path is told.
    QueltFilePicker::ChooseFiles([](const QueltFilePicker::Paths& paths) { Tell(paths.front()); }, {}, "",
                                 {".png", ".jpg", ".webp"});
  });
  Specimens::Try(dialogs, "files.save",
                 [] { QueltFilePicker::SaveText("Quelt.csv", "name,points\nMarie,12\n", "text/csv", Tell); });

  Node& pictures = Specimens::Section(sheet, "pictures");
  Specimens::Caption(pictures, "pictures.about");
  Node& row = Specimens::Row(pictures, 16);
  // One viewer serves all frames through the static Show. It is made only if there is none yet,
  // and on the canvas instead of inside this page.
  if (!ViewImageOnClickManager::Instance.Get()) ViewImageOnClickManager::Make(Canvas::Of(sheet)->node());
  int number = 0;
  for (std::string_view title : {"card.garden", "card.lights", "card.crossing"}) {
    Image& frame = Factory::Panel(row, std::string(title), ColorRole::SurfaceSunken, 10);
    // 216 by 144 has the same proportions as the 384 by 256 of a landscape, so stretching does not
    // distort it.
    Factory::Size(frame, 216, 144);
    frame.node().Add<ShapeMask>();
    Own<Sprite> picture = Specimens::Landscape(number++);
    Box& inside = Factory::Rect(frame, "Picture");
    Factory::Stretch(inside);
    // The image lets the pointer through, so that a press reaches the button on the frame behind
    // it.
    inside.node().Add<Image>([](Image& image) { image.pointerTarget = false; }).SetSprite(picture);
    frame.node().Add<Framed>([&](Framed& made) {
      made.picture = picture;
      made.caption = QueltLoc::Get(Specimens::Key(title));
      made.tinted = false;
    });
  }

  Node& rest = Specimens::Columns(sheet);
  Node& busy = Specimens::Section(Specimens::Column(rest), "busy");
  Specimens::Caption(busy, "busy.about");
  Factory::Size(busy, -1, 176);
  // Sits on the sheet, outside the panel it blocks. The panel has to be set before a press, as
  // Wait uses it unchecked.
  Waiting& waiting = sheet.Need<Waiting>();
  waiting.panel = busy;
  Node& actions = Specimens::Row(busy);
  Specimens::Try(actions, "busy.panel", {&waiting, &Waiting::Begin});
  Specimens::Try(actions, "busy.all", {&waiting, &Waiting::BeginAll});
}

}  // namespace Quelt::UI::Pages
