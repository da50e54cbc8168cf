/*
 * Offers motions in a list, grouped and with a moving preview beside it, and hands the chosen id
 * to the caller. MotionField sits on the button that names the choice and opens the list with its
 * own Pick in between. Open shows what is known at once, and AddRest refreshes the list when
 * loading the library brings more. The row for a file opens a window instead, which holds a copy
 * of the setup so that it can bring the same list back afterwards.
 */
#include "app/activity/motions/MotionPicker.h"

#include "app/activity/motions/MotionPictures.h"
#include "app/activity/motions/QueltMotionPreview.h"
#include "app/activity/motions/files/MotionUpload.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/PickField.h"
#include "app/interface/panels/Picker.h"
#include "base/Numbers.h"

namespace Quelt::Creator {

namespace {

// Ids of the two rows that aren't motions. They stay within the list: the caller hears an empty
// string for the first and nothing for the second.
constexpr const char *None = "none", *FromFile = "file";

Picker::Row RowOf(const QueltAnimations::Entry& entry, const std::string& look) {
  // Motions that come with the program get "anim:" in front; Open must form the chosen id the same
  // way, or its row isn't found.
  return {.id = entry->IsOfLibrary() ? entry->id : "anim:" + entry->id,
          .name = entry->Name(),
          .line = entry->loop
                      ? UI::QueltLoc::Get("motions.goesOn")
                      : UI::QueltLoc::Get("motions.seconds", {UI::QueltNumbers::Say(entry->PlayLength(), "0.#")}),
          .picture = [entry, look] { return MotionPictures::Of(entry, look); }};
}

std::vector<Picker::Group> Groups(const MotionPicker::Setup& setup) {
  std::vector<Picker::Group> groups;
  if (setup.orNone) groups.push_back({"", {{.id = None, .name = UI::QueltLoc::Get(setup.noneKey), .icon = "block"}}});
  Picker::Group mine{"motions.category.yours", {}}, others{"list.scope.here", {}};
  std::vector<std::string_view> categories(QueltAnimations::Categories.begin(), QueltAnimations::Categories.end());
  // Brings the wanted category to the front and leaves the others in their order. If none matches,
  // nothing moves.
  std::ranges::stable_partition(categories, [&](std::string_view one) { return one == setup.category; });
  std::vector<QueltAnimations::Entry> all = QueltAnimations::All();
  if (setup.goesOn) std::erase_if(all, [](const QueltAnimations::Entry& entry) { return !entry->loop; });
  for (const QueltAnimations::Entry& entry : all) {
    // Motions of the library go by whose they are; their category plays no part here.
    if (entry->IsOfLibrary())
      (QueltAnimations::IsMine(*entry) ? mine : others).rows.push_back(RowOf(entry, setup.look));
  }
  for (Picker::Group* group : {&mine, &others}) {
    if (!group->rows.empty()) groups.push_back(std::move(*group));
  }
  for (const std::string_view one : categories) {
    Picker::Group group{"motions.category." + std::string(one), {}};
    for (const QueltAnimations::Entry& entry : all) {
      if (!entry->IsOfLibrary() && entry->category == one) group.rows.push_back(RowOf(entry, setup.look));
    }
    if (!group.rows.empty()) groups.push_back(std::move(group));
  }
  return groups;
}

class MotionField final : public Component {
 public:
  MotionPicker::Setup setup;
  Ref<QueltButton> button;

  void Open() {
    MotionPicker::Setup list = setup;
    // Replaced in the copy alone: `setup.pick` must stay the caller's, or Pick would end up
    // calling itself.
    list.pick = {this, &MotionField::Pick};
    MotionPicker::Open(node().Need<Box>(), std::move(list));
  }
  void Pick(const std::string& id) {
    setup.chosen = id;
    // The label is renewed before the caller is told, so the field already shows the new choice by
    // then.
    Name();
    setup.pick(id);
  }
  void Name() {
    const std::string name =
        setup.chosen.empty() ? UI::QueltLoc::Get(setup.noneKey) : QueltAnimations::NameOf(setup.chosen);
    button->label->SetText(name);
  }
  // One of the library may be known by its id alone.
  Task<> Find() {
    // The field may be gone when the lookup ends, so it is held by a Ref and checked.
    const Ref<MotionField> self(this);
    co_await QueltAnimations::Resolve(setup.chosen);
    if (self) Name();
  }
};

// Belongs to the open list, and ends with it.
struct Shown final : Object {
  Ref<QueltMotionPreview> preview;
};

Task<> AddRest(Ref<Shown> list, MotionPicker::Setup setup) {
  const size_t known = QueltAnimations::All().size();
  co_await QueltAnimations::Library().LoadHere();
  // Compares the counts before and after loading, and leaves the list alone if it has been closed
  // or nothing was added.
  if (list && QueltAnimations::All().size() != known) Picker::Update(Groups(setup));
}

// The page with the motions of a file, in a window of its own: what lies below stays as it is.
struct FromFileWindow final : Object {
  Own<CreatorModal> modal;
  Own<MotionUpload> upload;
  Ref<Box> field;
  MotionPicker::Setup setup;

  void Open();
  void Back(const std::vector<std::string>& made);
};
// Holds the one window that is open, or nothing; Upload reads it from here.
PerRun<Own<FromFileWindow>> fromFile;

void FromFileWindow::Open() {
  modal = CreatorUI::MakeModal("QueltMotionsFromFile", "anim.upload.title", 1120, 780, false);
  modal->FillWindow();
  modal->footer->node().SetActive(false);
  upload = ::Make<MotionUpload>();
  upload->alone = true;
  // The window hands its closing to MotionUpload::Back, and the page reports the ids it made
  // through Done. Both are connected before the window is shown.
  upload->Done.Listen(this, &FromFileWindow::Back);
  modal->Closing.Listen(upload.Get(), &MotionUpload::Back);
  upload->Build(*modal->body);
  modal->Show(true);
}

// The field may have gone meanwhile, with what it belonged to.
void FromFileWindow::Back(const std::vector<std::string>& made) {
  // Clearing `fromFile` lets go of the owner of this object, so `keep` must hold it until the
  // method ends.
  const Own<FromFileWindow> keep(this);
  fromFile = nullptr;
  Picker::awaiting = Ref<Node>();
  modal->Show(false);
  if (!field) return;
  // The list opens at the motion made last, but doesn't choose it. If none was made, it opens
  // where the setup said before.
  if (!made.empty()) setup.begin = "lib:" + made.back();
  MotionPicker::Open(*field, setup);
}

}  // namespace

MotionUpload* MotionPicker::Upload() { return *fromFile ? (*fromFile)->upload.Get() : nullptr; }

void MotionPicker::Open(Box& field, Setup setup) {
  auto shown = Make<Shown>();
  const std::string chosen = QueltAnimations::IsLibrary(setup.chosen) || setup.chosen.empty()
                                 ? std::string(QueltAnimations::Bare(setup.chosen))
                                 : "anim:" + std::string(QueltAnimations::Bare(setup.chosen));
  Picker::Open(
      field,
      {.groups = Groups(setup),
       .chosen = chosen.empty() && setup.orNone ? None : chosen,
       .begin = setup.begin,
       .last = Picker::Row{.id = FromFile, .name = UI::QueltLoc::Get("anim.picker.upload"), .icon = "cloud_upload"},
       .pick =
           [setup, field = Ref(field)](const std::string& id) {
             if (id != FromFile) return setup.pick(id == None ? "" : id);
             Picker::awaiting = field ? Ref<Node>(field->node()) : Ref<Node>();
             fromFile = ::Make<FromFileWindow>();
             (*fromFile)->field = field;
             (*fromFile)->setup = setup;
             (*fromFile)->Open();
           },
       .mark =
           [shown](const std::string& id) {
             // The preview is there once `beside` has built its card; marks that come before that
             // are passed over.
             if (shown->preview) shown->preview->Play(id == None ? "" : id);
           },
       .beside =
           [shown, look = setup.look](Node& card) {
             constexpr int Sharp = 2;  // pixels a unit
             constexpr auto Width = static_cast<int>(Picker::BesideWidth);
             // The height is 7/5 of the width, multiplied first as these are whole numbers: a
             // width of 200 would give 400 by 560 pixels.
             shown->preview = QueltMotionPreview::Make(card, Width * Sharp, Width * Sharp * 7 / 5);
             if (!look.empty()) shown->preview->Show(look);
           }});
  // Comes after Picker::Open, since it updates the list that is open.
  AddRest(shown, setup).Forget();
}

Box& MotionPicker::Field(Node& parent, Setup setup) {
  QueltButton& button = PickField::Build(parent, "");
  auto& field = button.node().Add<MotionField>();
  field.setup = std::move(setup);
  field.button = &button;
  // Shows the name as far as it is known now; for a motion of the library, Find sets it again once
  // the motion is resolved. The button must be set before this.
  field.Name();
  if (QueltAnimations::IsLibrary(field.setup.chosen)) field.Find().Forget();
  button.clicked.Listen(&field, &MotionField::Open);
  return button.node().Need<Box>();
}

}  // namespace Quelt::Creator
