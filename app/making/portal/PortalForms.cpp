/*
 * Builds the pages of the portal in code: the form for a space, the form for a scene, and the page
 * with a scene's documents. All three start from BuildPage, which makes a hidden page with a top
 * bar and a body that FitsWindow keeps within the window. BuildForm adds the shared fields at the
 * left and BuildSide the picture, status and submit button at the right; the two builders of forms
 * then append their own fields to the same column. The builders only create controls and store
 * them in the component of the page. Most buttons get no action here, so the components have to
 * bind them before they do anything.
 */
#include "app/backend/access/ScenePermissionService.h"
#include "app/home/lists/HomeParts.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/PanelCards.h"
#include "app/interface/panels/WayBack.h"
#include "app/interface/widgets/QueltLayoutFits.h"
#include "app/making/portal/MySceneCreator.h"
#include "app/making/portal/MySceneDocumentsUpload.h"
#include "app/making/portal/MyTPCreator.h"
#include "app/making/portal/PortalPages.h"
#include "app/making/portal/VisibilityChoice.h"
#include "engine/interface/graphics/Masks.h"

// The forms for spaces and scenes, and the files of a scene.

using namespace Quelt::UI;
using Quelt::Approval::QueltFormVisibility;
using Quelt::Creator::CreatorUI;
using Factory = QueltUIFactory;

namespace {

// The side reaches its full 440 once a page is about 1222 wide, since 0.36 of that is 440.
// Narrower pages give it its share instead.
constexpr float Width = 1240, Spare = 360, Side = 440, SideShare = 0.36f,
                LeastPicture = 90;  // in low windows it makes way for words

// A page is never wider than the window, and what stands at its right has its share of that.
class FitsWindow final : public Component, public SizeHandler {
 public:
  // BuildPage sets bar and body for each page. Only BuildSide sets side and frame, so on the page
  // for documents these stay empty.
  Ref<Box> bar, body, side, frame;
  // Without this a page would keep the sizes it was built with until the window next changes.
  void OnEnable() override { OnResized(); }
  // Room of 1700 gives a page of 1240 in the middle. Room of 1500 is below 1240 + 360, so the page
  // takes all 1500.
  void OnResized() override {
    // In a window that is hardly wider it begins where the lists begin.
    const float all = node().Get<Box>()->width() - 2 * HomeParts::Margin, width = all < Width + Spare ? all : Width;
    // There is nothing to fit before the bar is set, or while the node has no width yet.
    if (!bar || width < 1) return;
    bar->SetSize({width, HomeParts::HeadHeight});
    // The body is anchored at the middle, so a width of 1240 means offsets of -620 and 620. The
    // vertical offsets from BuildPage are kept.
    body->SetOffsetMin({-width / 2, body->offsetMin().y}).SetOffsetMax({width / 2, body->offsetMax().y});
    if (!side) return;
    // A page 1000 wide gives the side 360. At 1240 the share would be 446, and Side holds it at
    // 440.
    const float room = std::min(Side, std::round(width * SideShare));
    Factory::Size(*side, room, -1, 0, 1);
    // The height follows the width, so the picture keeps its proportions when the side shrinks.
    Factory::Size(*frame, -1, std::round(room * HomeParts::CoverShare), 1).SetMinHeight(LeastPicture);
  }
};

// A list that is as high as its files, and offers a way to begin as long as there are none.
class FileList final : public Component {
 public:
  Ref<Box> files;
  Ref<Node> instead;
  // Looks each frame instead of being told, so whoever adds or removes rows needn't report it.
  void OnLateFrame() override {
    constexpr float ToBegin = 150;
    if (!files || !instead) return;
    const bool empty = files->node().children().empty();
    if (instead->active() != empty) instead->SetActive(empty);
    const float high = empty ? ToBegin : files->height();
    // Sets the size only when the height has changed, which spares a new layout in each frame. As
    // high_ starts at 0, an empty list gets its 150 the first time.
    if (std::exchange(high_, high) != high) Factory::Size(node(), -1, high, 1, 0);
  }

 private:
  float high_ = 0;
};

// Only refers to what BuildPage made. The nodes own these, so a Page must not be kept longer than
// its node.
struct Page {
  Node& node;
  Label& title;
  QueltButton& back;
  Box& body;
};
Page BuildPage(Node& panel, std::string name, std::string_view backKey) {
  Node& page = panel.AddHiddenChild(std::move(name));
  Factory::Stretch(page.Add<Box>());
  // The forms and the documents fetch this group with Get and keep it. A form locks the whole page
  // with it while sending.
  page.Add<Group>();
  Box& bar = Factory::Rect(page, "TopBar");
  bar.SetAnchors({0.5f, 1}).SetPivot({0.5f, 1}).SetSize({Width, HomeParts::HeadHeight});
  bar.SetAnchoredPosition({0, -HomeParts::HeadTop});
  Factory::Row(bar, 16);
  QueltButton& back = Quelt::Creator::WayBack::Add(bar, backKey, {}, ControlSize::Large);
  Label& title = Factory::Text(bar, "Title", TextRole::Title, "", "", Align::MiddleLeft);
  title.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  // The title takes the width that the other controls in the bar leave, and a longer one is cut
  // with an ellipsis. This also pushes what is added after it to the right end.
  Factory::Size(title, 0, -1, 1);
  Box& body = Factory::Rect(page, "Body");
  body.SetAnchors({0.5f, 0}, {0.5f, 1}).SetPivot({0.5f, 0.5f});
  body.SetOffsetMin({-Width / 2, HomeParts::Margin}).SetOffsetMax({Width / 2, -HomeParts::ListTop});
  page.Add<FitsWindow>([&](FitsWindow& fit) {
    fit.bar = bar;
    fit.body = body;
  });
  return {page, title, back, body};
}

// The picture, and below it how the form stands and how it is sent.
void BuildSide(Node& page, Node& body, PortalForm& form) {
  // The children stand in the order in which they are added here, and BuildSceneForm counts on
  // that order when it puts its own button in between.
  Box& side = Factory::Rect(body, "Side");
  Factory::Column(side, 12);
  Factory::Size(side, Side, -1, 0, 1);
  Image& frame = Factory::Panel(side, "Frame", ColorRole::SurfaceSunken, 14);
  Factory::Size(frame, -1, std::round(Side * HomeParts::CoverShare), 1);
  frame.node().Add<ShapeMask>();
  // Needs a page from BuildPage, which adds the FitsWindow. Once side is set, it also sizes the
  // side and the frame.
  page.Get<FitsWindow>()->side = side;
  page.Get<FitsWindow>()->frame = frame.box();
  Box& empty = Factory::Rect(frame, "Empty");
  Factory::Stretch(empty);
  Factory::Column(empty, 8, {24, 24, 0, 0}, Align::MiddleCenter).SetExpand(false, false);
  Factory::Size(CreatorUI::Icon(empty, "add_photo_alternate", 48, ColorRole::BorderStrong), 48, 48);
  Factory::Text(empty, "Hint", TextRole::BodySmall, "form.picture.empty", "", Align::MiddleCenter);
  Box& picture = Factory::Rect(frame, "Cover");
  Factory::Stretch(picture);
  Image& cover = picture.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  frame.node().Add<QueltCoverPlaceholder>([&](QueltCoverPlaceholder& keeper) {
    keeper.cover = cover;
    keeper.mark = empty.node();
  });
  form.displayImage = cover;
  QueltButton& choose = CreatorUI::Button(side, "form.picture.choose", ButtonVariant::Secondary, "image", {});
  Factory::FillWidth(choose);
  form.selectImgBtn = choose;
  Label& file = CreatorUI::Words(side, "", TextRole::BodySmall, ColorRole::TextSecondary);
  file.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  // With no minimum or preferred width of its own, a long file name can't widen the side. It gets
  // what there is and is cut.
  Factory::Size(file).SetMinHeight(20).SetMinWidth(0).SetPreferredWidth(0).SetFlexibleWidth(1);
  file.node().SetActive(false);  // until there is one
  form.imageTextPath = file;
  // Takes up the free height, so the status and the submit button stay at the bottom.
  Factory::Size(Factory::Rect(side, "Spring"), -1, 0, -1, 1);
  form.errorTxt = PortalStatus::Build(side);
  QueltButton& submit = Factory::Button(side, "Submit", "", ButtonVariant::Primary, ControlSize::Large);
  Factory::FillWidth(submit);
  form.createBtn = submit;
  // Left without text, because the same form makes and changes things. PortalForm::Words fills in
  // this and the heading.
  form.createBtnTxt = submit.label;
}

TextField& AddField(Node& fields, std::string name, std::string_view labelKey, std::string_view hintKey, int limit) {
  TextField& field = Factory::Field(fields, std::move(name), labelKey, hintKey).input;
  Factory::Size(field, -1, Quelt::Approval::VisibilityChoice::RowHeight());
  // The field stops at this length. For the title, HearTitle says so once the limit is reached.
  field.limit = limit;
  return field;
}

// What is written at the left, the picture at the right.
template <class Form>
Form& BuildForm(Node& panel, const std::string& thing, std::string_view titleHint, std::string_view aboutHint,
                Node*& fields) {
  // The thing names the nodes too: "Space" gives "SpaceForm", "SpaceName" and "SpaceDescription".
  // It also decides what the way back is called.
  Page page = BuildPage(panel, thing + "Form", thing == "Space" ? "home.tab.mine" : "share.back");
  Form& form = page.node.Add<Form>();
  Factory::Row(page.body, 40, {}, Align::UpperLeft).SetExpand(false, true);
  ScrollView& list = Factory::ScrollView(page.body, "Fields");
  Factory::Size(list, 0, -1, 1, 1);
  // Handed out so that the caller can go on below the shared fields. What it adds appears in the
  // order of its calls.
  fields = &list.content()->node();
  Factory::Column(*fields, 18, {4, 16, 4, HomeParts::Fade});
  HomeParts::FadeOut(list, HomeParts::Fade);
  if (ScenePermissionService::Instance().IsEditBlockedOnThisDevice()) CreatorUI::Hint(*fields, "form.furnish");
  form.title = AddField(*fields, thing + "Name", "form.title", titleHint, PortalForm::TitleLimit);
  form.title->changed.Listen(&form, &PortalForm::HearTitle);
  TextField& about =
      AddField(*fields, thing + "Description", "form.description", aboutHint, PortalForm::DescriptionLimit);
  // Has to follow AddField, which gives each field the height of a single row.
  Factory::Size(about, -1, 120);
  CreatorUI::Multiline(about);
  form.description = about;
  form.heading = page.title;
  form.returnBtn = page.back;
  form.thisUI = page.node.Get<Group>();
  // Sets the picture, the file name, the status and both buttons of the form, so these can't be
  // used before this call.
  BuildSide(page.node, page.body, form);
  form.filePickerManager =
      page.node.Add<FilePickerManager>([&](FilePickerManager& picker) { picker.canvas = form.thisUI; });
  return form;
}

Label& Caption(Node& parent, std::string name, std::string_view key) {
  Label& label = Factory::Text(parent, std::move(name), TextRole::Label, key, "", Align::MiddleLeft);
  label.node().Get<QueltThemedText>()->SetColor(ColorRole::TextPrimary);
  return label;
}

}  // namespace

MyTPCreator& BuildSpaceForm(Node& panel) {
  Node* fields = nullptr;
  auto& form = BuildForm<MyTPCreator>(panel, "Space", "spaces.form.title.hint", "spaces.form.about.hint", fields);
  Box& category = CreatorUI::Column(*fields, "Category", 8);
  Caption(category, "Label", "form.category");
  DropDown& choice = Factory::Dropdown(category, "Choice");
  Factory::Size(choice, -1, Quelt::Approval::VisibilityChoice::RowHeight(), 1);
  // Has no choices yet. The form itself has to fill them in.
  form.categoryDropDown = choice;
  form.tags = AddField(*fields, "SpaceTags", "form.tags", "form.tags.hint", 100);
  form.who = QueltFormVisibility::Make(*fields, -1, true);
  return form;
}

MySceneCreator& BuildSceneForm(Node& panel, Node& patterns) {
  Node* fields = nullptr;
  auto& form = BuildForm<MySceneCreator>(panel, "Scene", "levels.form.title.hint", "levels.form.about.hint", fields);
  // Stands among the patterns and not in the form, which only keeps it as prefabEnvironement.
  HomeParts::Card card = HomeParts::BuildCard(patterns, "Environment", 50);
  Node& frame = *card.cover.node().parent();
  frame.Add<QueltCoverPlaceholder>([&](QueltCoverPlaceholder& keeper) {
    keeper.cover = card.cover;
    keeper.mark = card.placeholder;
  });
  form.prefabEnvironement = card.node.Add<SceneEnvironementSelection>([&](SceneEnvironementSelection& entry) {
    entry.title = card.title;
    entry.imageBackground = card.cover;
    entry.placeholder = card.placeholder;
  });
  Box& block = CreatorUI::Column(*fields, "Environments", 8);
  Caption(block, "EnvLabel", "levels.form.environment");
  // This is the whole block with its caption and hint, while environementsContent is just the grid
  // for the entries.
  form.environementsInterface = block.node();
  form.environementsContent = CreatorUI::Grid(block, "Choice", {220, 170}, 12).node();
  CreatorUI::Hint(block, "levels.form.ideas");
  form.who = QueltFormVisibility::Make(*fields, -1, false);
  Node& side = form.selectImgBtn->node();
  QueltButton& files =
      CreatorUI::Button(*side.parent(), "levels.form.files", ButtonVariant::Secondary, "attach_file", {});
  Factory::FillWidth(files);
  // Counted from the button that chooses the picture. The frame is 0, that button 1 and the file
  // name 2, so this one moves to 1 + 2 = 3, right below the file name and above the spring.
  files.node().SetIndex(side.index() + 2);
  form.editResourcesBtn = files;
  return form;
}

MySceneDocumentsUpload& BuildDocuments(Node& panel, Node& patterns) {
  Page page = BuildPage(panel, "Documents", "share.back");
  auto& documents = page.node.Add<MySceneDocumentsUpload>();
  documents.heading = page.title;
  documents.returnBtn = page.back;
  documents.uiGroup = page.node.Get<Group>();

  Box& row = Quelt::Creator::ListRow(patterns, "Document");
  row.node().Get<QueltThemedImage>()->SetRole(ColorRole::Transparent);  // the plate of its kind is enough
  Factory::Row(row, 0, {0, 0, 4, 4});
  Box& line = CreatorUI::Row(row, "Line", 6);
  Factory::FillWidth(line);
  Image& picture = Factory::Panel(line, "Thumb", ColorRole::SurfaceRaised, 6);
  picture.pointerTarget = false;
  Factory::Size(picture, 44, 34, 0, 0);
  Label& name = CreatorUI::Words(line, "", TextRole::BodySmall);
  name.SetWrap(true).SetMaxLines(3).SetOverflow(Overflow::Ellipsis);
  // The name gets all the width between the small picture and the delete button, and wraps to at
  // most three lines.
  Factory::Size(name, 0, -1, 1);
  QueltButton& erase =
      CreatorUI::IconButton(line, "Delete", "delete", "common.delete", {}, ControlSize::Small, ButtonVariant::Ghost);
  documents.rowPattern = row.node().Add<DocumentElement>([&](DocumentElement& element) {
    element.fileName = name;
    element.deleteBtn = erase;
  });

  Factory::Column(page.body, 16);
  Box& kinds = Factory::Rect(page.body, "Kinds");
  Factory::Row(kinds, 16, {}, Align::UpperLeft).SetExpand(true, false);
  Factory::Size(kinds, -1, -1, 1, 0);  // what is said below stays close to them
  // The index ties things together: kind i has its rows in contents[i] and its buttons call
  // ChooseFile(i). So contents has to be filled in the order of Kinds, without skipping one.
  for (size_t i = 0; i < MySceneDocumentsUpload::Kinds().size(); ++i) {
    const MySceneDocumentsUpload::Kind& kind = MySceneDocumentsUpload::Kinds()[i];
    Box& card = CreatorUI::Card(kinds, std::string(kind.type), ColorRole::Surface);
    // No width of its own, so the row shares its width among the kinds whatever their titles are.
    Factory::Size(card, 0);
    card.node().Child("Edge")->SetActive(false);
    Box& head = CreatorUI::Row(card, "Head", 8, 40);
    CreatorUI::Icon(head, kind.icon, 22);
    Factory::Size(CreatorUI::Label(head, kind.titleKey, TextRole::BodyStrong), 0, -1, 1);
    // Captures i and the pointer by value, since the click comes long after the loop has ended.
    CreatorUI::IconButton(head, "Add", "add", kind.addKey,
                          {&documents, [made = &documents, i] { made->ChooseFile(i); }});
    CreatorUI::List list = CreatorUI::Scroll(card, "Files");
    list.content.node().Get<ColumnLayout>()->SetSpacing(6);
    documents.contents.emplace_back(list.content.node());
    // Belongs in the view, beside the content. Inside the content it would count as a file, and
    // FileList would never find the list empty.
    Box& nothing = Factory::Rect(list.view, "Nothing");
    Factory::Stretch(nothing);
    Factory::Column(nothing, 14, {}, Align::MiddleCenter).SetExpand(false, false);
    Quelt::Creator::LitStage::Sign(nothing, kind.icon, 56);
    CreatorUI::Button(nothing, kind.addKey, ButtonVariant::Secondary, "add",
                      {&documents, [made = &documents, i] { made->ChooseFile(i); }}, ControlSize::Small);
    list.view.node().Add<FileList>([&](FileList& look) {
      look.files = list.content;
      look.instead = nothing.node();
    });
  }
  // Holds only the status, which takes the full width. The button for uploading goes into the top
  // bar instead, after the title.
  Box& foot = CreatorUI::Row(page.body, "Foot", 16);
  documents.errorTxt = PortalStatus::Build(foot);
  Factory::Size(documents.errorTxt->node(), 0, -1, 1);
  // It sends those of all kinds.
  documents.uploadBtn = CreatorUI::Button(*page.title.node().parent(), "upload.files", ButtonVariant::Primary,
                                          "upload_file", {}, ControlSize::Large);
  return documents;
}
