/*
 * Puts the gallery together: a rail of tabs on the left, a bar of settings on top and a scrolling
 * sheet that holds one page at a time. BuildScene sets up the scene, OnStart builds the frame, and
 * Open empties the sheet and calls the build function of the chosen entry in All. The settings
 * change the language, size, device and motion of the whole kit, not of the gallery alone. OnFrame
 * keeps the sheet's right margin in step with the window.
 */
#include "app/gallery/Gallery.h"

#include "app/gallery/Pages.h"
#include "app/gallery/Specimens.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltEventSystem.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/people/headset/QueltXRSession.h"
#include "engine/headset/Headset.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/canvas/RayModule.h"
#include "engine/interface/controls/Control.h"
#include "engine/render/Camera.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

namespace {

constexpr float RailWidth = 232, BarHeight = 72, Gap = 40, WidestSheet = 1320;

// The order is that of the tabs, and the first opens at the start. The name also forms the text
// keys: fields gives the tab and the title, fields.lead the line below.
constexpr Gallery::Page All[] = {
    {"foundations", "palette", Pages::Foundations},
    {"buttons", "touch_app", Pages::Buttons},
    {"fields", "edit", Pages::Fields},
    {"choices", "toggle_on", Pages::Choices},
    {"lists", "list", Pages::Lists},
    {"cards", "grid_view", Pages::Cards},
    {"messages", "chat_bubble", Pages::Messages},
    {"tools", "build", Pages::Tools},
    {"panels", "handyman", Pages::Panels},
    {"questions", "help", Pages::Questions},
    {"models", "view_in_ar", Pages::Models},
    {"avatar", "face", Pages::Avatar},
};

}  // namespace

std::span<const Gallery::Page> Gallery::Pages() { return All; }

void Gallery::BuildScene(Scene& scene) {
  // Needed before the gallery starts: BuildSettings reads DeviceManager::Instance without a test.
  if (!DeviceManager::Instance.Get()) scene.Add("Device").Add<DeviceManager>();
  Node& root = scene.Add("Gallery");
  root.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
  root.Add<PointerTester>();
  root.Add<Gallery>();
}

void Gallery::OnStart() {
  if (Headset::Tracked()) QueltXRSession::Ensure();
  Factory::Stretch(Factory::Panel(node(), "Ground", ColorRole::Background, 0).box());
  BuildRail();
  Box& bar = Factory::Rect(node(), "Bar");
  bar.SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetOffsetMin({RailWidth, -BarHeight}).SetOffsetMax({0, 0});
  Factory::Row(bar, 16, {Gap, Gap, 0, 0}, Align::MiddleLeft);
  BuildSettings(bar);
  Image& line = Factory::Divider(node());
  // From 73 to 72 units below the top edge, so one unit high; the extra 1 in the sheet's margin
  // makes room for it.
  line.box()
      .SetAnchors({0, 1}, {1, 1})
      .SetPivot({0.5f, 1})
      .SetOffsetMin({RailWidth, -BarHeight - 1})
      .SetOffsetMax({0, -BarHeight});
  ScrollView& sheet = Factory::ScrollView(node(), "Sheet");
  sheet.node().Get<Box>()->Fill(RailWidth, 0, 0, BarHeight + 1);
  sheet_ = sheet;
  // Comes last, since it uses both sheet_ and the tabs that BuildRail has made.
  Open(All[0].name);
}

void Gallery::BuildRail() {
  Image& rail = Factory::Panel(node(), "Rail", ColorRole::SurfaceSunken, 0);
  rail.box().SetAnchors({0, 0}, {0, 1}).SetPivot({0, 0.5f}).SetOffsetMin({0, 0}).SetOffsetMax({RailWidth, 0});
  Factory::Column(rail, 4, {16, 16, 20, 16});
  Label& name = Factory::Text(rail, "Name", TextRole::Heading, "", "Quelt", Align::MiddleLeft);
  name.SetMargins({12, 0, 0, 0});
  Label& about = Factory::Text(rail, "About", TextRole::Caption, "gallery.title", "", Align::UpperLeft);
  about.SetMargins({12, 0, 0, 0});
  Factory::Size(about, -1, 44);  // French needs two lines
  for (const Page& page : All) {
    QueltButton& tab = Factory::Button(rail, std::string(page.name), Specimens::Key(page.name), ButtonVariant::Ghost);
    tab.node().Get<RowLayout>()->SetPadding({12, 12, 0, 0}).SetSpacing(12).SetAlign(Align::MiddleLeft);
    tab.iconImage = QueltIconSprites::Make(tab, "Icon", page.icon, 22, {1, 1, 1, 1});
    tab.iconImage->node().SetIndex(0);
    Factory::FillWidth(tab);
    tab.hoverScale = 0;
    QueltButtonGround::Set(tab, QueltButtonGround::Kind::Row);
    // page refers into All, which lasts as long as the program, so the listener may hold the
    // reference.
    tab.clicked.Listen({this, [this, &page] { Open(page.name); }});
    tabs_.push_back(tab);
  }
}

void Gallery::BuildSettings(Node& bar) {
  using Specimens::Choice;
  std::vector<std::string> languages;
  int language = 0;
  for (const auto& option : QueltLoc::Available) {
    // The size before the push is the index this option is about to get, the same as in
    // QueltLoc::Available, on which ChooseLanguage relies.
    if (option.code == QueltLoc::Language()) language = static_cast<int>(languages.size());
    languages.emplace_back(option.nativeName);
  }
  Choice::Make(bar, "Language", languages, language, {this, &Gallery::ChooseLanguage});
  // The choices have to stand in the order of the enum, because ChooseSize casts the index
  // straight back.
  Choice::Make(bar, "Size", {"100%", "130%", "150%"}, static_cast<int>(QueltUiScale::Current()),
               {this, &Gallery::ChooseSize});
  Choice::Make(bar, "Device", {"desktop", "headset", "phone"}, DeviceManager::Instance->myDevice,
               {this, &Gallery::ChooseDevice});
  Factory::Size(Factory::Rect(bar, "Space"), -1, -1, 1);
  Toggle& still = Factory::Switch(bar, "Still", "gallery.reducedMotion", true);
  still.SetQuietly(QueltMotion::Reduced());
  still.changed.Listen(this, &Gallery::ReduceMotion);
}

void Gallery::Open(std::string_view page) {
  // A name that isn't in All leaves open_ as it was, so the same page is built anew.
  for (size_t i = 0; i < std::size(All); ++i) {
    if (All[i].name == page) open_ = i;
  }
  for (size_t i = 0; i < tabs_.size(); ++i) tabs_[i]->SetSelected(i == open_);
  Node& content = *sheet_->content();
  while (!content.children().empty()) DestroyNow(*content.children().back());
  // Goes before OnFrame, which looks up this ColumnLayout and uses it without a test.
  Factory::Column(content, 32);
  OnFrame();
  Node& head = Factory::Rect(content, "Head");
  Factory::Column(head, 4);
  Factory::Text(head, "Title", TextRole::Title, Specimens::Key(All[open_].name));
  Factory::Text(head, "Lead", TextRole::Body, Specimens::Key(std::string(All[open_].name) + ".lead"));
  All[open_].build(content);
  // Ends any scrolling left from the previous page before the sheet returns to the top.
  sheet_->Stop();
  sheet_->SetPosition({0, 1});
}

// Pages keep a width that eyes can follow, however large the window.
void Gallery::OnFrame() {
  // With a viewport 1688 wide, the right margin is 1688 - 1320 - 40 = 328 and 1320 remain for the
  // page. At 1200 the difference is negative and Gap takes over.
  float beside = std::max(Gap, sheet_->viewport()->width() - WidestSheet - Gap);
  sheet_->content()->node().Get<ColumnLayout>()->SetPadding({Gap, beside, 32, 24});
}

void Gallery::ChooseLanguage(int index) { QueltLoc::SetLanguage(QueltLoc::Available[static_cast<size_t>(index)].code); }
void Gallery::ChooseSize(int index) { QueltUiScale::Set(static_cast<QueltUiScale::Size>(index)); }
void Gallery::ReduceMotion(bool reduced) { QueltMotion::SetReduced(reduced); }

// What the kit asks about the device it asks anew, but pages were built for the old one.
void Gallery::ChooseDevice(int index) {
  // The new device must be in place first, so that the scale and the rebuilt pages go by it.
  DeviceManager::Instance->myDevice = static_cast<DeviceManager::device>(index);
  QueltUiScale::AdoptAll();
  QueltUiScale::Changed()();
  Rebuild();
}

}  // namespace Quelt::UI
