/*
 * Rebuilds the picture viewer's panel as a card with a title bar, a stage and a foot with zoom
 * controls. Apply hides the old graphics, adds a scrim and the card, has the build helper fill the
 * card from top to bottom, and then moves the viewer's own images onto the stage. After that,
 * small components keep the card's size, the caption and the zoom readout up to date, while
 * closing and zooming still go through the viewer.
 */
#include "app/space/pictures/QueltImageViewerSkin.h"

#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltDialogFrame.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;
using Viewer = ViewImageOnClickManager;

namespace {

struct Build {
  Viewer& viewer;
  const QueltTheme& theme;
  float s;

  Label& Words(Node& parent, std::string name, TextRole role, std::string_view key, float size, ColorRole color,
               Align align) {
    Label& label = Factory::Text(parent, std::move(name), role, key, "", align);
    auto* themed = label.node().Get<QueltThemedText>();
    // Set before the size below, which is already multiplied by s and should not give way to the
    // theme's.
    themed->keepAuthoredSize = true;
    themed->SetColor(color);
    label.SetSize(size * s).SetWrap(false).SetOverflow(Overflow::Ellipsis);
    return label;
  }
  QueltButton& Icon(Node& parent, std::string name, char32_t glyph, float side, std::string_view tip = {}) {
    QueltButton& button = Factory::IconButton(parent, std::move(name), glyph, tip);
    button.node().Need<Box>().SetSize(Vector2{side, side} * s);
    Factory::Size(button, side * s, side * s);
    if (button.icon) button.icon->SetSize(button.icon->format().size * s);
    return button;
  }
  Node& Bar(Node& card, std::string name, float height, const Padding& padding, float spacing) {
    Node& bar = Factory::Rect(card, std::move(name));
    Factory::Row(bar, spacing * s, padding);
    Factory::Size(bar, -1, height * s, 1);
    return bar;
  }

  void Head(Node& card, Button* oldClose) {
    Node& head = Bar(card, "Head", QueltImageViewerSkin::HeadHeight, QueltPanelParts::Pad(20, 12, 0, 0, s), 10);
    Label& title = Words(head, "Title", TextRole::Heading, "viewer.title", theme.typography.heading,
                         ColorRole::TextPrimary, Align::MiddleLeft);
    title.SetTags(false);
    Factory::Size(title, 0, -1, 1);
    head.Add<QueltViewerTitle>([&](QueltViewerTitle& made) {
      made.viewer = viewer;
      made.title = title;
    });
    Icon(head, "Close", 0xE5CD, 40, "common.close")
        .clicked.Listen({&viewer, [&viewer = viewer, old = Ref<Button>(oldClose)] {
                           // The old button's listeners run first, so whatever hung on it still
                           // happens although it is no longer seen. The reference is checked, as
                           // the button may be missing or gone by then.
                           if (old) old->clicked();
                           viewer.Close();
                         }});
    Factory::Divider(card);
  }

  Node& Stage(Node& card) {
    Node& stage = Factory::Rect(card, "Stage");
    Factory::Size(stage, -1, -1, 1, 1);
    Image& mat = Factory::Panel(stage, "Mat", ColorRole::SurfaceSunken, theme.metrics.radiusMedium);
    mat.pointerTarget = false;
    Factory::Stretch(mat.box(), 12 * s);
    Box& clip = Factory::Rect(stage, "Clip");
    Factory::Stretch(clip, 12 * s);
    // Cuts off what a zoomed picture pushes beyond the inset area, so it does not cover the head
    // or foot.
    clip.node().Add<ClipBox>();
    return clip;
  }

  void Foot(Node& card) {
    Factory::Divider(card);
    Node& foot = Bar(card, "Foot", QueltImageViewerSkin::FootHeight, QueltPanelParts::Pad(22, 16, 0, 0, s), 6);
    Factory::Size(Words(foot, "Hint", TextRole::BodySmall, "viewer.hint", theme.typography.bodySmall,
                        ColorRole::TextSecondary, Align::MiddleLeft),
                  0, -1, 1);
    // The foot is a row, so what listeners add here lands between the hint and the zoom buttons.
    QueltImageViewerSkin::FootBegun.Get()(foot, theme, s);
    auto zoom = [&](std::string name, char32_t glyph, auto press) -> QueltButton& {
      QueltButton& button = Icon(foot, std::move(name), glyph, 38);
      // Without a cooldown, quick presses in a row can each take a zoom step.
      if (auto* lock = button.node().Get<QueltPressLock>()) lock->cooldown = 0;
      button.clicked.Listen({&viewer, press});
      return button;
    };
    // This button gets no glyph. Its minus is the bar drawn below, at least 2 units thick: at s =
    // 0.5 it is 8 by 2, not 8 by 1.
    QueltButton& out = zoom("Out", 0, [&viewer = viewer] { viewer.ZoomBy(-0.5f); });
    Image& bar = Factory::Panel(out.node(), "Bar", ColorRole::TextSecondary, theme.metrics.radiusSmall);
    bar.box().SetSize({16 * s, std::max(2.0f, 2 * s)});
    bar.pointerTarget = false;
    Label& readout = Words(foot, "Zoom", TextRole::BodySmall, "", theme.typography.bodySmall, ColorRole::TextSecondary,
                           Align::MiddleCenter);
    // Even digits and a fixed width keep the buttons beside the readout from shifting as the
    // number changes.
    readout.SetEvenDigits(true);
    Factory::Size(readout, 66 * s);
    zoom("In", 0xE145, [&viewer = viewer] { viewer.ZoomBy(0.5f); });
    zoom("Reset", 0xE5D5, [&viewer = viewer] { viewer.ResetView(); });
    foot.Add<QueltViewerReadout>([&](QueltViewerReadout& made) {
      made.viewer = viewer;
      made.readout = readout;
    });
  }
};

// The old looks go, but for the pictures. Answers the button that closed the panel.
Button* Conceal(Viewer& viewer, Node& root) {
  Button* close = nullptr;
  for (Graphic* graphic : root.AllBelow<Graphic>()) {
    const Node& node = graphic->node();
    bool picture = false;
    for (Image* image : {viewer.verticalImage.Get(), viewer.horizontalImage.Get()})
      picture |= image && node.IsBelow(image->node());
    if (picture) continue;
    // Disabled rather than destroyed, so the button found here keeps its listeners for the new
    // close button.
    graphic->SetEnabled(false);
    if (!close) close = node.Above<Button>();
  }
  return close;
}

}  // namespace

void QueltImageViewerSkin::Apply(Viewer* viewer) {
  const QueltTheme* theme = QueltThemes::Current();
  Node* root = viewer ? viewer->parent.Get() : nullptr;
  // A card already under the root means the work was done, so a second call changes nothing. A
  // missing theme or box also ends it before anything is altered.
  if (!root || !theme || !root->Get<Box>() || root->Child(CardName)) return;
  // Both factors go into one scale: 1.2 for the panel and 1.5 for the phone give 1.8, which makes
  // the head 56 * 1.8 = 100.8 high.
  Build build{*viewer, *theme, QueltPanelParts::Scale(root->Get<Box>()) * QueltPhoneSize::Growth()};
  float s = build.s;
  Factory::Stretch(*root->Get<Box>());
  if (Canvas* canvas = Canvas::Of(*root)) {
    canvas->SetOwnOrder(true);
    canvas->SetOrder(Above);
    QueltFingerSize::On(*canvas);
  }
  Button* oldClose = Conceal(*viewer, *root);

  Image& scrim = QueltDialogFrame::Veil(*root, "QueltViewerScrim");
  // Made the first child, so the card added next lies over it and gets its own presses.
  scrim.node().SetIndex(0);
  Box& card = Factory::Rect(*root, std::string(CardName));
  card.node().Add<QueltViewerFit>([](QueltViewerFit& fit) {
    if (DeviceManager::IsMobile()) fit.widthShare = fit.heightShare = 0.97f;  // it was opened to be seen large
  });
  scrim.node()
      .Add<QueltBackdropDismiss>([&](QueltBackdropDismiss& made) { made.dialog = card; })
      .dismissed.Listen(viewer, &Viewer::Close);
  Factory::Column(card, 0);
  card.node().Add<QueltPaper>().window = true;  // as the reader of documents
  Image& plate = Factory::Panel(card, "Surface", ColorRole::Background, theme->metrics.radiusLarge * s);
  Factory::Stretch(plate.box());
  int edgeWidth = std::max(1, Numbers::RoundToInt(theme->metrics.borderWidth * s));
  Image& edge = Factory::Outline(card, "Edge", ColorRole::Border, theme->metrics.radiusLarge * s, edgeWidth);
  // Taken out of the column, so they lie behind the whole card and only the head, stage, foot and
  // dividers share its height.
  for (Image* behind : {&plate, &edge}) Factory::Size(*behind).SetIgnored(true);

  build.Head(card, oldClose);
  Node& stage = build.Stage(card);
  build.Foot(card);
  for (Image* image : {viewer->verticalImage.Get(), viewer->horizontalImage.Get()}) {
    if (!image) continue;
    // The local values still belong to the old panel, so scale and stretch are set afresh after
    // the move.
    image->node().SetParent(&stage, Keep::Local);
    image->node().SetLocalScale(One);
    Factory::Stretch(image->box());
    image->SetKeepsAspect(true);
    image->pointerTarget = true;
  }
}

// Follows the parent's size: a frame of 1000 by 800 gives a card of 740 by 672 with the default
// shares. The comparison uses the squared distance, so a difference below about 0.7 units leaves
// the box alone and spares a new layout.
void QueltViewerFit::OnFrame() {
  Node* above = node().parent();
  Box* frame = above ? above->Get<Box>() : nullptr;
  if (!frame) return;
  Vector2 wanted{frame->width() * widthShare, frame->height() * heightShare};
  Box& box = node().Need<Box>();
  Vector2 off = wanted - box.size();
  if (Dot(off, off) > 0.5f) box.SetSize(wanted);
}

// Shows the caption at once as well, since it may have changed while this was disabled and not
// listening.
void QueltViewerTitle::OnEnable() {
  if (viewer) viewer->CaptionChanged.Listen(this, &QueltViewerTitle::Show);
  Show();
}
void QueltViewerTitle::OnDisable() {
  if (viewer) viewer->CaptionChanged.Stop(this);
}

void QueltViewerTitle::Show() {
  if (!viewer || !title) return;
  bool named = !Text::Trim(viewer->Caption()).empty();
  // The key is settled first and the caption written after it, so the localized text does not
  // replace the caption.
  LocalizedText::Say(title.Get(), named ? "" : "viewer.title");
  if (named) title->SetText(viewer->Caption());
}

void QueltViewerReadout::OnFrame() {
  int now = viewer ? Numbers::RoundToInt(viewer->Zoom() * 100) : shown_;
  // Writes only when the rounded value changes: 1.251 and 1.254 both count as 125. Without a
  // viewer, now equals shown_, so the viewer is not touched on the right.
  if (now != std::exchange(shown_, now) && readout) readout->SetText(QueltNumbers::Percent(viewer->Zoom()));
}

}  // namespace Quelt::UI
