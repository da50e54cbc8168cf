// What the page of one's files consists of.
#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/interface/widgets/InLine.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/interface/widgets/QueltLayoutFits.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "app/interface/widgets/lists/QueltLazyList.h"
#include "app/making/library/AssetActions.h"
#include "app/making/library/QueltMyAssets.h"

namespace Quelt::UI {

using Cards = QueltCardFactory;
using Factory = QueltUIFactory;
using Icons = QueltIconSprites;
using Kind = QueltObjectKinds::Kind;

namespace {
// It stands on both sides of a step's words and, negated, as the left padding of the path row, so
// the two cancel out for the first step; change both together.
constexpr float StepSide = 10;  // of the words of a step
// Dereferences the current theme without a check. Build returns at once when there is none, so the
// methods it calls can rely on it.
const QueltTheme& PageTheme() { return *QueltThemes::Current(); }
}  // namespace

// Puts the page together in a fixed order and leaves an empty node when no theme is set. The
// listing comes before the body, because the lazy list in BuildBody is given a pointer to it, and
// Restart comes last, when every part it could touch is there.
void QueltMyAssets::Build(Node& node) {
  if (!QueltThemes::Current()) return;
  // Phones have little height to give away.
  const bool phone = DeviceManager::IsMobile();
  Factory::Column(node, phone ? 8 : 14, phone ? Padding{24, 24, 10, 10} : Padding{40, 40, 24, 24});
  // Switched off before anything is added; Build itself does not switch it on again.
  node.SetActive(false);
  QueltMyAssets& page = node.Add<QueltMyAssets>();
  live = page;
  page.listing_ = Make<AssetListing>();
  page.listing_->Changed.Listen(&page, &QueltMyAssets::Stale);
  page.carry_ = node.Add<AssetCarry>();
  // Handed over as a function, so that the folder is looked up when it is needed and follows the
  // page as people move about.
  page.carry_->parent = [&page] { return page.Parent(); };
  page.BuildHead();
  page.BuildChips();
  page.BuildBody();
  page.BuildFooter();
  // Only possible now: scroll_ is set in BuildBody, after carry_ was made.
  page.carry_->scroll = page.scroll_;
  page.Restart();
}

void QueltMyAssets::BuildHead() {
  Box& head = Factory::Rect(*this, "Head");
  Factory::Row(head, 12);
  Factory::Size(head, -1, 52, 1);
  path_ = Factory::Rect(head, "Path");
  Factory::Row(*path_, 2, {-StepSide, 0, 0, 0});  // words stand in line, and the ground of a pressed one reaches out
  Factory::Size(*path_, -1, 44);
  Label& count = Factory::Text(head, "Count", TextRole::BodySmall, "", "", Align::MiddleLeft);
  Cards::Words(count, 14, 1, &PageTheme().palette.textSecondary).SetWrap(false);
  count.node().SetActive(QueltUiScale::Current() != QueltUiScale::Size::Larger);  // there is no room for it
  count_ = count;
  QueltPanelParts::Spacer(head);
  search_ = QueltCatalogueSearch::Box(head, 1, "assets.search", {this, &QueltMyAssets::Search});
  search_->pause = 0.35f;
  QueltButton& folder =
      Cards::Button(head, "NewFolder", "assets.newFolder", "create_new_folder", ButtonVariant::Secondary, 1, 44, 15);
  // Parent() is read at the click, not while building, so the folder goes where the page stands by
  // then. The second argument is false during a search too, since the results are not the contents
  // of that place.
  folder.clicked.Listen(Action<>(this, [this] {
    // The page of one kind of files shows no folders: the new one lies above it.
    AssetActions::NewFolder(Parent(), words_.empty() && place_.kind != AssetPlace::OfType);
  }));
  QueltButton& upload =
      Cards::Button(head, "Upload", "assets.upload", "cloud_upload", ButtonVariant::Primary, 1, 44, 15);
  upload.clicked.Listen(this, &QueltMyAssets::UploadFiles);
  for (QueltButton* button : {&folder, &upload}) {  // in small windows, the search makes way for them
    // The room is worked out for each button from the width of its own icon, so the icon has to
    // exist before this is added.
    button->node().Add<QueltFitLabel>([&](QueltFitLabel& fit) {
      fit.room = 43 + button->iconImage->box().width();
      fit.atLeast = 0;
    });
  }
}

// Makes one chip per kind of file and one for all of them. chips_ keeps each chip beside its kind,
// and the empty optional stands for no filter, both there and in the call to Filter.
void QueltMyAssets::BuildChips() {
  Box& row = Factory::Rect(*this, "Filters");
  Factory::Row(row, 12);
  Factory::Size(row, -1, 40);
  filters_ = row.node();
  Box& types = Factory::Rect(row, "Types");
  Factory::Row(types, 4);
  auto add = [&](std::optional<Kind> kind, std::string name, std::string_view key, std::string_view icon) {
    QueltButton& chip = Cards::Button(types, std::move(name), key, icon, ButtonVariant::Secondary, 1, 32, 13.5f);
    chip.node().Get<RowLayout>()->SetPadding({10, 12, 0, 0}).SetSpacing(6);
    QueltButtonGround::Set(chip, QueltButtonGround::Kind::Filter);
    // A chip that has a press lock gets no cooldown, so one can go from filter to filter without
    // waiting.
    if (auto* lock = chip.node().Get<QueltPressLock>()) lock->cooldown = 0;
    chip.clicked.Listen(Action<>(this, [this, kind] { Filter(kind); }));
    chips_.emplace_back(kind, chip);
  };
  add({}, "All", "assets.kind.all", "apps");
  // These only name the nodes; what people read comes from chipKey. They are matched to
  // MediaLibrary::Kinds by position, so both must keep the same order, and Kinds must have at
  // least as many entries as there are names here.
  constexpr std::string_view Names[]{"Model", "Image", "Video", "Audio", "Document"};
  for (size_t i = 0; i < std::size(Names); ++i) {
    const AssetKind& kind = AssetKind::Of(MediaLibrary::Kinds[i]);
    add(kind.kind, std::string(Names[i]), kind.chipKey, kind.icon);
  }
}

void QueltMyAssets::BuildBody() {
  Box& body = Factory::Rect(*this, "Body");
  Factory::Size(body, -1, -1, 1, 1);
  // The first function makes a card without knowing its entry, the second writes an entry into a
  // cell. Whatever depends on the file therefore belongs in FillCard.
  shelf_ = Quelt::Creator::CreatorShelf::Build(
      body, "Grid",
      {.size = {QueltCardFactory::CellWidth, QueltCardFactory::CellHeight}, .columns = 0, .between = 16, .margin = 0},
      [this](Node& parent) -> Node& { return AssetCards::Build(parent, *this).node(); },
      [this](Node& cell, size_t entry) { FillCard(cell, entry); });
  Factory::Stretch(shelf_->node().Need<Box>());
  shelf_->node().Add<BarInMargin>();
  shelf_->node().Add<QueltAssetSpace>([&](QueltAssetSpace& space) { space.page = *this; });
  scroll_ = shelf_->node().Get<ScrollView>();
  // Needs both the scroll view from the line above and the listing from Build; it calls More on
  // the listing to get further entries.
  lazy_ = QueltLazyList::Drive(scroll_.Get(), {listing_.Get(), &AssetListing::More});
  nothing_ = Quelt::Creator::NothingHere::Build(body, {this, &QueltMyAssets::LeaveNothing});
}

// Builds the bar that tells how uploads are going. An outer row decides where it stands: on phones
// it takes 56 of the column's height, elsewhere the layout ignores it and it floats 42 above the
// lower edge, over the files.
void QueltMyAssets::BuildFooter() {
  const auto& colors = PageTheme().palette;
  constexpr Vector2 Size{460, 56};
  Box& row = Factory::Rect(*this, "UploadsRow");
  Box& footer = Factory::Rect(row, "Uploads");
  footer.SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({}).SetSize(Size);
  if (DeviceManager::IsMobile()) {  // over the files, it would hide their names
    Factory::Size(row, -1, Size.y);
  } else {
    row.SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, 42}).SetSize(Size);
    Factory::Size(row).SetIgnored(true);
  }
  Image& plate = Cards::Fill(footer, "Plate", colors.surfaceRaised, 28, 1);
  // Takes the presses that fall between the words and the button, so they do not reach a card
  // under the floating bar.
  plate.pointerTarget = true;
  Factory::Stretch(plate.box());
  Cards::Plain(Factory::Outline(footer, "Edge", ColorRole::None, 28)).SetColor(colors.border);
  Image& mark = Icons::Make(footer, "Mark", "cloud_upload", 22, colors.accent);
  mark.box().SetAnchors({0, 0.5f}).SetPivot({0, 0.5f}).SetAnchoredPosition({22, 3});
  Label& words = Factory::Text(footer, "Words", TextRole::BodySmall, "", "", Align::MiddleLeft);
  Cards::Words(words, 14, 1, &colors.textPrimary).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  words.box().Fill(56, 12, 60, 6);
  footerWords_ = words;
  footerBar_ = ProgressBar::Add(footer, "Track");
  // Anchored to both lower corners: it starts 56 from the left and ends 60 from the right, which
  // leaves 460 - 56 - 60 = 344 for the track, between the mark and the stop button.
  footerBar_->node()
      .Get<Box>()
      ->SetAnchors({0, 0}, {1, 0})
      .SetOffsetMin({56, 11})
      .SetOffsetMax({-60, 11 + ProgressBar::Thick});
  QueltButton& stop = Cards::IconButton(footer, "Stop", "close", 36, "assets.uploads.stop", 1);
  stop.node().Need<Box>().SetAnchors({1, 0.5f}).SetPivot({1, 0.5f}).SetAnchoredPosition({-12, 0});
  stop.clicked.Listen(Action<>(&AssetUploads::DismissAll));
  ScreenPieces::Add(footer);
  // The row is kept, not the bar inside it: hiding the row also gives its height back to the files
  // on phones.
  footer_ = row.node();
  footer_->SetActive(false);
}

// ---- the path

void QueltMyAssets::ShowPath() {
  // The path is made anew each time, so nothing may hold on to a step from an earlier call.
  Quelt::Creator::CreatorUI::Clear(*path_);
  // Finds the two images by the names that Step gives them; renaming "Wash" or "Edge" there breaks
  // this.
  auto drop = [](Box& step, const std::function<void(QueltAssetDrop&)>& fill) {
    AssetCarry::MakeDrop(step, *step.node().Find("Wash")->Get<Image>(), *step.node().Find("Edge")->Get<Image>(), fill);
  };
  auto go = [this](AssetPlace place) { return Action<>(this, [this, place] { Go(place); }); };
  const bool searching = !words_.empty();
  // At the root this step is plain words, but during a search it becomes a button even there, as
  // the way back out of the results. A search also wins over the place: the path then shows only
  // the root and the results.
  drop(Step(QueltLoc::Get("assets.root"), place_.kind == AssetPlace::AtRoot && !searching, go(AssetPlace::Root())),
       [](QueltAssetDrop& target) { target.root = true; });
  if (searching) {
    Separator();
    Step(QueltLoc::Get("assets.results", {words_}), true, {});
  } else if (place_.kind == AssetPlace::OfType) {
    Separator();
    drop(Step(AssetKind::Of(place_.type).FolderName(), true, {}), [kind = place_.type](QueltAssetDrop& target) {
      target.typeFolder = true;
      target.kind = static_cast<int32_t>(kind);
    });
  } else if (place_.kind == AssetPlace::InFolder) {
    std::vector<std::string> above;  // the folder itself is the last
    // Climbs from the folder to its topmost parent and ends at the empty path; the list is then
    // turned round so that the topmost comes first.
    for (std::string path = place_.path; !path.empty(); path = MediaLibrary::Parent(path)) above.push_back(path);
    std::ranges::reverse(above);
    // Up to three folders are all shown, as first and last both equal count. Beyond that, the
    // topmost and the last two stay and the rest fold into one step. With five, first is 1 and
    // last is 3: entry 0 is shown, 1 and 2 go into the menu, 3 and 4 are shown.
    const size_t count = above.size(), first = count > 3 ? 1 : count, last = count > 3 ? count - 2 : count;
    for (size_t i = 0; i < count; ++i) {
      // Skipped before the separator is made, so folded folders leave no stray arrows.
      if (i > first && i < last) continue;
      Separator();
      if (i == first && i < last) {  // those in the middle share a step
        std::vector<QueltContextMenu::Item> folded;
        for (size_t each = first; each < last; ++each) {
          folded.push_back(QueltContextMenu::Item::Literal(MediaLibrary::Leaf(above[each]), "folder",
                                                           go(AssetPlace::At(above[each]))));
        }
        // The menu entries are copied, because the local list is gone by the time of a click. The
        // step is looked up by its name then, since `more` is not yet set while this function is
        // being made; it has to be called "More" for that.
        Box& more = Step("…", false, {this, [this, folded] {
                                        const Node* step = path_->node().Find("More");
                                        const Vector3 corner = QueltScreen::ScreenCorners(*step->Get<Box>())[0];
                                        QueltContextMenu::Open({corner.x, corner.y}, folded);
                                      }});
        more.node().name = "More";
        continue;
      }
      // The last folder is where one is already, so Step leaves out its button, but files can
      // still be dropped on it.
      drop(Step(MediaLibrary::Leaf(above[i]), i + 1 == count, go(AssetPlace::At(above[i]))),
           [path = above[i]](QueltAssetDrop& target) { target.path = path; });
    }
  }
}

void QueltMyAssets::Separator() {
  Icons::Make(*path_, "Separator", "chevron_right", 26, PageTheme().palette.textMuted);
}

// Makes one step of the path and returns its box, so that the caller can make it a drop target.
// Without an action, or where one already is, it has no button and no hover colours.
Box& QueltMyAssets::Step(const std::string& words, bool here, const Action<>& go) {
  const auto& colors = PageTheme().palette;
  const float radius = PageTheme().metrics.radiusMedium;
  Box& step = Factory::Rect(*path_, here ? "Here" : "Step");
  Image& plate = Cards::Fill(step, "Plate", {0, 0, 0, 0}, radius, 1);
  plate.pointerTarget = true;
  Image& wash = Cards::Fill(step, "Wash", {0, 0, 0, 0}, radius, 1);
  Image& edge = Cards::Plain(Factory::Outline(step, "Edge", ColorRole::None, radius, 2));
  edge.SetColor({0, 0, 0, 0});
  // All three lie behind the words, stretched over the step and left out of its layout, so that
  // the label alone decides how wide the step is.
  for (Image* back : {&plate, &wash, &edge}) {
    Factory::Stretch(back->box());
    Factory::Size(*back).SetIgnored(true);
  }
  Factory::Row(step, 0, {StepSide, StepSide, 0, 0}, Align::MiddleCenter);
  Factory::Size(step, -1, 44);
  Label& label = Factory::Text(step, "Label", TextRole::Heading, "", "", Align::MiddleLeft);
  Cards::Words(label, 22, 1, here ? &colors.textPrimary : &colors.textSecondary);
  label.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Cards::Weight(label, PageTheme().typography.semiBold);
  QueltChatWords::Typed(&label, words);
  // Measured only after size, weight and words are set; earlier it would be the width of an empty
  // label. Names wider than StepWidest end in an ellipsis.
  Factory::Size(label, std::min(label.Preferred().x + 2, StepWidest), 34);
  if (here || !go) return step;
  step.node()
      .Add<::Button>([&](::Button& button) {
        button.target = plate;
        // The button does not colour the plate itself, as QueltRowPress below changes both plate
        // and label.
        button.tinted = false;
      })
      .clicked.Listen(go);
  step.node().Add<QueltRowPress>([&](QueltRowPress& press) {
    press.plate = plate;
    press.label = label;
    press.hoverPlate = colors.surfaceRaised;
    press.downPlate = colors.surfaceSunken;
    press.restContent = colors.textSecondary;
    press.hoverContent = colors.textPrimary;
  });
  return step;
}

}  // namespace Quelt::UI
