/*
 * Builds one page of sample controls, puts them into their states by code, and draws it off screen
 * in a dark and a light look side by side. The page is laid out once in fixed units and enlarged
 * by the canvas for each kind of device. Each drawing has its own stage, so no state passes from
 * one look or scale to the next.
 */
#include "engine/device/Device.h"
#include "engine/device/RenderTarget.h"
#include "engine/interface/canvas/PointerModule.h"
#include "engine/interface/graphics/CanvasPicture.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/engine/Plain.h"
#include "tests/support/engine/Stage.h"

// Every control in its states.

namespace {

// In canvas units, before scaling.
constexpr Vector2 Size{820, 604};

// Fills a canvas with the sample controls. It owns none of what it refers to: stage, look and
// canvas must outlive it. The order of the members matters, since plain is made from look, and
// members are initialised as they are declared.
struct Page {
  Stage& stage;
  const Plain::Look& look;
  Node& canvas;
  Plain plain{look};

  Node& Column(Node& parent, const char* name, float spacing) {
    Node& node = parent.AddChild(name);
    node.Add<ColumnLayout>().SetSpacing(spacing).SetExpand(true, false);
    return node;
  }
  Node& Row(Node& parent, float spacing) {
    Node& node = parent.AddChild("Row");
    node.Add<RowLayout>().SetSpacing(spacing).SetAlign(Align::MiddleLeft);
    return node;
  }
  // A titled column; callers put their controls into the node it returns, below the title.
  Node& Section(Node& parent, const char* title) {
    Node& section = Column(parent, title, 10);
    plain.Words(section, "Title", title, 13).SetBold(true).SetColor(look.muted);
    return section;
  }

  // The control is told directly that a pointer has come in. As no leaving follows, it keeps the
  // hovered state until the picture is drawn.
  static void Hover(Control& control) {
    PointerEvent event;
    control.OnPointerEnter(event);
  }
  // Enters first, as a real pointer would, then presses and does not let go, so that the control
  // stays held down.
  static void Hold(Control& control) {
    Hover(control);
    PointerEvent event;
    control.OnPointerDown(event);
  }

  // First builds all the controls, then runs a frame, and only then scrolls, opens and types.
  void Fill() {
    plain.Panel(canvas, "Ground", look.ground, 0).box().Fill();
    Node& all = canvas.AddChild("All");
    all.Add<Box>().Fill();
    all.Add<RowLayout>().SetSpacing(40).SetPadding({32, 32, 28, 28}).SetExpand(true, false);
    Node &left = Column(all, "Left", 26), &right = Column(all, "Right", 26);
    // The widths add up to the whole page: 32 + 358 + 40 + 358 + 32 = 820. Whoever changes a
    // column, the gap or the padding should adjust Size too.
    left.Add<LayoutSize>().SetPreferredWidth(358).SetFlexibleWidth(1);
    right.Add<LayoutSize>().SetPreferredWidth(358).SetFlexibleWidth(1);

    Node& buttons = Row(Section(left, "Buttons"), 10);
    plain.AddButton(buttons, "Rest", "Save");
    Hover(plain.AddButton(buttons, "Hovered", "Hover"));
    Hold(plain.AddButton(buttons, "Pressed", "Press"));
    plain.AddButton(buttons, "Disabled", "Off").SetInteractable(false);

    Node& toggles = Row(Section(left, "Toggles"), 24);
    plain.AddToggle(toggles, "Off", "Off");
    plain.AddToggle(toggles, "On", "On").SetQuietly(true);
    Hover(plain.AddToggle(toggles, "Hovered", "Hover"));
    Toggle& dead = plain.AddToggle(toggles, "Disabled", "Disabled");
    dead.SetQuietly(true);
    dead.SetInteractable(false);

    Node& sliders = Section(left, "Sliders");
    plain.AddSlider(sliders, "Empty", 0);
    plain.AddSlider(sliders, "Some", 0.62f);
    plain.AddSlider(sliders, "Disabled", 0.8f).SetInteractable(false);

    Node& drops = Row(Section(left, "Choices"), 12);
    plain.AddDropDown(drops, "Closed", {"Newest first", "Name, A to Z"});
    DropDown& open = plain.AddDropDown(drops, "Open", {"Newest first", "Name, A to Z", "Name, Z to A"});
    open.SetQuietly(1);
    // With both preferred widths at 0, neither box asks for more room than the other because of
    // its longer texts.
    for (const char* name : {"Closed", "Open"}) drops.Child(name)->Get<LayoutSize>()->SetPreferredWidth(0);

    Node& fields = Section(right, "Fields");
    plain.AddField(fields, "Empty", "Your first name");
    TextField& typing = plain.AddField(fields, "Typing", "");
    Node& pair = Row(fields, 12);
    TextField& password = plain.AddField(pair, "Password", "");
    password.SetContent(TextField::Content::Password);
    password.SetText("planets!");
    TextField& disabled = plain.AddField(pair, "Disabled", "Not now");
    disabled.SetInteractable(false);
    // As with the choices, the two fields are kept from claiming different widths.
    for (TextField* field : {&password, &disabled}) field->node().Get<LayoutSize>()->SetPreferredWidth(0);
    TextField& lines = plain.AddField(fields, "Lines", "");
    lines.node().Get<LayoutSize>()->SetMinHeight(96);
    lines.label()->SetAlign(AlignX::Left, AlignY::Top);
    lines.SetLines(TextField::Lines::EnterBreaks);
    lines.SetText("Several lines: each is broken where the field ends, or where Enter was struck.");

    ScrollView& list = plain.AddList(Section(right, "List"), "Planets");
    list.node().Add<LayoutSize>().SetMinHeight(200);
    for (const char* name : {"Mercury", "Venus", "Earth", "Mars", "Jupiter", "Saturn", "Uranus", "Neptune"}) {
      Node& row = list.content()->node().AddChild(name);
      row.Add<RowLayout>().SetPadding({14, 14, 8, 8});
      plain.Words(row, "Label", name);
    }
    // The layouts need a frame to give the controls their places and sizes, on which scrolling and
    // the opened choices depend.
    stage.Frame();
    list.SetPosition({0, 0.7f});
    open.Open();
    typing.SetText("The water cycle");
    typing.StartTyping();
    // Characters 4 up to 9 of this text are the word water, so the picture shows a selection in
    // the middle of a line.
    typing.Select(4, 9);
    stage.Run(0.3);
  }
};

// Draws the page once in the given look and hands back its pixels. Screen, canvas and target all
// follow the same scale, so a larger one gives finer pixels but the same layout.
Pixels Draw(float scale, const Plain::Look& look) {
  Stage stage;
  Vector2 size = Size * scale;
  Screen::Set(size);
  Node& system = stage.Add("EventSystem");
  system.Add<EventSystem>();
  system.Add<PointerModule>();
  Canvas& canvas = Plain::AddCanvas();
  canvas.SetScaler({.factor = scale});
  Page{stage, look, canvas}.Fill();
  // The cast cuts off fractions: at 1.4534 the page measures 1191.788 by 877.85, and the target
  // 1191 by 877.
  auto target = Make<RenderTarget>(static_cast<int>(size.x), static_cast<int>(size.y));
  // Drawing goes to the target while this scope lasts, so it has to be open before the clearing.
  TargetScope scope(*target);
  Device::Clear(look.ground);
  DrawOverlays();
  return Device::Read(*target);
}

// Both looks are drawn at one scale and so have equal sizes, which the copying row by row relies
// on.
void Draw(const std::string& file, float scale) {
  Pixels dark = Draw(scale, Plain::Dark), light = Draw(scale, Plain::Light);
  Pixels both(dark.width * 2, dark.height);
  for (int y = 0; y < dark.height; ++y) {
    // Four values make a pixel. On the desktop each half row is 820 * 4 = 3280 values, and the
    // light half begins at x 820 of 1640.
    std::copy_n(dark.At(0, y), dark.width * 4, both.At(0, y));
    std::copy_n(light.At(0, y), light.width * 4, both.At(dark.width, y));
  }
  both.SavePng(Picture::Path(file));
}

}  // namespace

PICTURE("controls") {
  Draw("controls-desktop.png", 1);
  Draw("controls-phone.png", 1.4534f);
  Draw("controls-headset.png", 2);
}
