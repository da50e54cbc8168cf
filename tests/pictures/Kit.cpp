/*
 * Shows the interface kit without a room: controls on a plain canvas, then notices, questions,
 * prompts and menus. Ground makes the canvas and a row, FillControls puts three columns into it,
 * and the local Save draws the overlays and writes the file. The first block does this in two
 * languages with a fresh stage for each; the second keeps one stage and closes a window before it
 * opens the next kind.
 */
#include "app/Start.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/QueltSkeleton.h"
#include "app/interface/notices/QueltStandingNotice.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltColourPicker.h"
#include "app/interface/widgets/QueltContextMenu.h"
#include "app/interface/widgets/QueltTagField.h"
#include "engine/device/Device.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/graphics/CanvasPicture.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

// Draws nothing but the overlays, on black, as there is no camera or room to render. The target is
// chosen before clearing, because Clear works on the current one, and the screen is read after
// drawing.
void Save(const std::string& name) {
  Device::SetTarget(Device::Screen());
  Device::Clear(Color{0, 0, 0, 1});
  DrawOverlays();
  Device::Read(Device::Screen()).SavePng(Picture::Path(name));
}

// Returns the panel that fills the canvas. It lays out its children in a row, so columns added to
// it stand side by side. The stage owns the nodes, so the reference holds as long as the stage
// does.
Node& Ground(Stage& stage, Vector2 size) {
  Picture::SetSize(size);
  Node& root = stage.Add("Samples");
  // Sizes are written for 1920 by 1080 and scaled to the picture from there.
  root.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
  root.Add<PointerTester>();
  Image& ground = Factory::Panel(root, "Ground", ColorRole::Background, 0);
  Factory::Stretch(ground.box());
  Factory::Row(ground.node(), 48, {48, 48, 48, 48}, Align::UpperLeft);
  return ground.node();
}

// Three columns of 420 with gaps and margins of 48 take 3 * 420 + 4 * 48 = 1452, which fits the
// canvas width of 1920.
Node& ColumnOf(Node& ground, float width) {
  Node& column = Factory::Rect(ground, "Column");
  Factory::Column(column, 20);
  Factory::Size(column, width);
  return column;
}

void FillControls(Node& ground) {
  Node& buttons = ColumnOf(ground, 420);
  // A row shows one variant at rest, with a glyph and switched off. A new variant has to be added
  // to this list to be seen.
  for (auto variant : {ButtonVariant::Primary, ButtonVariant::Secondary, ButtonVariant::Ghost, ButtonVariant::Danger,
                       ButtonVariant::Success, ButtonVariant::Link}) {
    Node& row = Factory::Rect(buttons, "Row");
    Factory::Row(row, 12);
    Factory::Button(row, "Rest", "common.confirm", variant);
    Factory::Button(row, "Glyph", "common.delete", variant, ControlSize::Medium, 0xE92E);
    Factory::Button(row, "Off", "common.close", variant).SetInteractable(false);
  }
  Node& icons = Factory::Rect(buttons, "Row");
  Factory::Row(icons, 12);
  for (auto size : {ControlSize::Small, ControlSize::Medium, ControlSize::Large}) {
    Factory::IconButton(icons, "Icon", 0xE9B2, "common.close", size);
    // Next to the plain button of the same size, so the selected look can be compared.
    Factory::IconButton(icons, "Chosen", 0xEF7A, "common.close", size).SetSelected(true);
  }

  Node& fields = ColumnOf(ground, 420);
  Factory::Field(fields, "Name", "form.title", "common.pleaseWait");
  QueltFieldRefs password = Factory::Field(fields, "Password", "gallery.password", "", true, 0xE80B);
  password.input.SetText("a secret");
  QueltFieldRefs wrong = Factory::Field(fields, "Wrong", "gallery.mail");
  wrong.input.SetText("marie@example");
  // Shown by hand through its key; the address typed above is not what brings the message up.
  wrong.field.ShowErrorKey("common.tryAgain");
  QueltFieldRefs tags = Factory::Field(fields, "Tags", "form.tags");
  QueltTagField::On(&tags.input, 3)->Set({"chemistry", "safety", "first aid at work"});
  DropDown& choice = Factory::Dropdown(fields);
  Factory::Size(choice.node(), -1, 44, 1);
  choice.SetOptions(std::vector<std::string>{"English", "Français"});

  Node& others = ColumnOf(ground, 420);
  Factory::Switch(others, "On", "common.yes").SetQuietly(true);
  Factory::Switch(others, "Off", "common.no");
  Factory::Switch(others, "Disabled", "common.stay").SetInteractable(false);
  Factory::Slider(others, "Slider", 0.4f);
  Factory::Divider(others);
  ScrollView& list = Factory::ScrollView(others, "List");
  // Twelve rows of 32 with gaps of 8 need 12 * 32 + 11 * 8 = 472, more than the 240 given, so the
  // list has something to scroll.
  Factory::Size(list.node(), -1, 240, 1);
  Factory::Column(list.content()->node(), 8);
  for (int i = 1; i <= 12; ++i) {
    Factory::Size(
        Factory::Text(list.content()->node(), "Row", TextRole::Body, "", "Row number " + std::to_string(i)).node(), -1,
        32);
  }
  Node& waiting = Factory::Rect(others, "Waiting");
  Factory::Column(waiting, 8);
  // Two placeholder rows, as they stand while contents are still loading.
  QueltSkeleton::Show(&waiting, 2, QueltSkeleton::Shape::Row);
}

}  // namespace

PICTURE("kit") {
  for (std::string language : {"en", "fr"}) {
    Stage stage(StartQuelt);
    // Comes before the controls are built, so their texts are looked up in this language from the
    // start.
    QueltLoc::SetLanguage(language);
    Node& ground = Ground(stage, {1920, 1080});
    FillControls(ground);
    stage.Run(1);
    Save("kit-" + language + ".png");
    while (!ground.children().empty()) DestroyNow(*ground.children().back());
    // These sentences are samples and not keys, so they bring both languages along. The controls
    // are gone by now, but the ground itself stays behind the notices.
    const auto say = [](const char* english, const char* french) { return Picture::InFrench() ? french : english; };
    QueltToasts::Show(say("The scene is saved", "La scène est enregistrée"));
    QueltToasts::Success(say("Marie has joined the scene", "Marie a rejoint la scène"));
    QueltToasts::Warning(
        say("Your connection is slow. What you build is kept on this device until it is back, and sent then",
            "Votre connexion est lente. Vos créations restent sur cet appareil et partiront à son retour"));
    QueltToasts::ShowAction(say("Three objects deleted", "Trois objets supprimés"), "delete", say("Undo", "Annuler"),
                            Action<>([] {}));
    QueltStandingNotice::Raise(QueltStandingNotice::Muted, 0xE02B, say("You are muted", "Votre micro est coupé"),
                               say("The trainer speaks", "Le formateur parle"), ColorRole::Warning);
    // One run after the last notice, so the toasts and the standing notice are in the same
    // picture.
    stage.Run(1);
    Save("kit-notices-" + language + ".png");
  }
}

PICTURE("messages") {
  Stage stage(StartQuelt);
  // The controls stay beneath, to show how windows stand out against a full screen.
  FillControls(Ground(stage, {1920, 1080}));
  QueltPopup::Ask("Delete this scene?", "Everything in it will be deleted: 24 objects, 3 quizzes and their results.",
                  "Delete", "Cancel", {}, {}, true);
  stage.Run(1);
  Save("popup.png");
  QueltPopup::Notify("", QueltLoc::Get("world.error.download"));
  stage.Run(1);
  Save("popup-alert.png");
  // Cleared away first, so the prompt is not pictured together with a popup.
  QueltPopup::Close();
  // Two fields: the first is already filled in, the second is empty and shows its hint.
  QueltPrompt::Ask("New scene", "Others see this name.",
                   {{"common.confirm", "Fire drill", ""}, {"common.delete", "", "common.pleaseWait", true}},
                   "common.confirm", {}, {});
  stage.Run(1);
  Save("prompt.png");
  QueltPrompt::Close();
  using Item = QueltContextMenu::Item;
  // One menu with the kinds of rows side by side: with a key, with literal words and a hint, with
  // a menu of its own, a line, a row switched off and one marked by the last flag.
  QueltContextMenu::Open(
      {700, 800},
      {Item::Keyed("common.confirm", "check", {}), Item::Literal("Rename", "edit", {}).WithHint("F2"),
       Item::SubLiteral("Move to", "folder", {Item::Literal("Chemistry", "", {}), Item::Literal("First aid", "", {})}),
       Item::Line(), Item::Literal("Publish", "public", {}).Off(), Item::Keyed("common.delete", "delete", {}, true)});
  // The menu needs a frame to come up before a row in it can be found and hovered.
  stage.Frame();
  stage.Hover("QueltContextMenu/Catcher/Card0/Row");
  // Opened without closing the menu, so that menus.png shows both.
  QueltColourPicker::Open(QueltTheme::Hex("#2E9E8F"), nullptr, {});
  stage.Run(0.5);
  Save("menus.png");
}
