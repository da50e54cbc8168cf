/*
 * Runs the section for items in the library: it registers the section, paints a card for each
 * definition and leads through the making of a new type. AskNew opens a dialog with a name and a
 * list of models, and AddModels keeps the choice in model_. MakeFrom then waits for the type to be
 * made and opens it, or asks again if none came back.
 */
#include "app/activity/items/ItemsSection.h"

#include "app/activity/items/ItemFrame.h"
#include "app/activity/items/ItemMaking.h"
#include "app/activity/items/QueltItem.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/ShelfCard.h"
#include "app/making/documents/PictureCard.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/panels/ListMakers.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/toolbox/QueltSpawnDock.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/room/RoomTool.h"
#include "app/space/elements/ElementName.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

void ItemsSection::Boot() {
  StudioSection::Boot();
  ListMakers::Add(Current().Id(), {"items", "items_any", "items_tags", "placed_items"});
  // The callback counts the items placed at the moment it is called, not the types.
  QueltLibrary::AddTool(Current(), RoomTool::Group::Content, 2,
                        [] { return static_cast<int>(QueltItem::Present().size()); });
}

Box& ItemsSection::Card(Node& place, const ItemDef& def) const {
  // Only the first tag is shown, as in "fruit · " followed by the way of carrying. Touch goes
  // before hand, and the bag is what remains if neither is set.
  const std::string line =
      (def.tags.empty() ? "" : def.tags.front() + " · ") + QueltLoc::Get(def.carry.touch  ? "items.carry.touch.short"
                                                                         : def.carry.hand ? "items.carry.hand.short"
                                                                                          : "items.carry.bag.short");
  const PictureCard made = PictureCard::Build(place, "Item_" + def.id, def.Name(), line);
  LitStage::Paint(made.picture, ShelfCard::Corner, LitStage::UnderThings);
  Box& art = Factory::Rect(made.picture, "Art");
  art.Fill(20, 12, 20, 12);
  ItemFrame::Fill(art, QueltItems::Known(def.id), 64);
  art.node().Child("Icon")->Get<Image>()->SetColor(LitStage::Ink);
  return made.card;
}

// ---- a new one

void ItemsSection::AskNew() {
  if (!QueltCreatorNet::Online())
    return UI::QueltPopup::Notify(QueltLoc::Get("items.new.title"), QueltLoc::Get("items.new.inRoom"));
  TextField& name = StartDialog("QueltNewItem", 760);
  FieldName(*dialog_->body, "items.new.looksLike");
  AddModels(*dialog_->body);
  // model_ is read when the name is confirmed, not when the dialog is built, so the row pressed
  // last counts.
  EndDialog(name, {this, [this](const std::string& named) { MakeFrom(named, model_).Forget(); }});
}

void ItemsSection::AddModels(Node& page) {
  const std::vector<RuntimeMadeObject*> models = ItemMaking::Models();
  RuntimeMadeObject* selected = QueltInspectorTabs::Selected();
  // The thing selected in the inspector is chosen beforehand if it is among the models, otherwise
  // the first one; without models nothing is chosen.
  model_ = std::ranges::count(models, selected) ? selected : models.empty() ? nullptr : models.front();
  if (models.empty()) {
    return (void)CreatorLinks::Row(page, "items.new.noModels", "toolbox.add",
                                   {this,
                                    [this] {
                                      dialog_ = nullptr;
                                      QueltLibrary::Close();
                                      QueltSpawnDock::Make().Open(true);
                                    }},
                                   "add_box");
  }
  const CreatorUI::List list = CreatorUI::Scroll(page, "Models");
  // Grows with the rows up to a height of 300: three models take 164, while six would need 320 and
  // have to scroll.
  Factory::Size(list.view, -1, std::min(52 * static_cast<float>(models.size()) + 8, 300.f), 1);
  for (RuntimeMadeObject* model : models) {
    Box& card = CreatorUI::Card(list.content, "Model", ColorRole::SurfaceSunken, 10, 0, 0);
    if (model_ == model) ShowChosen(card);
    QueltButton& row = CreatorUI::Button(card, "", ButtonVariant::Ghost, "view_in_ar",
                                         {this, [this, model = Ref(model), list = &list.content, card = &card] {
                                            model_ = model;
                                            // Goes over every card in the list, so that the one
                                            // chosen before loses its mark.
                                            for (Node* other : list->node().children())
                                              ShowChosen(*other, other == &card->node());
                                          }});
    Factory::Size(row, -1, 44, 1);
    row.label->SetText(ElementName::Shown(*model));
  }
}

Task<> ItemsSection::MakeFrom(std::string name, Ref<RuntimeMadeObject> model) {
  // Remembered for after the wait: if the dialog has been closed or replaced by then, the result
  // must neither open a page nor disturb the newer dialog.
  const Own<CreatorModal> dialog = dialog_;
  if (!model) UI::QueltToasts::ShowKey("items.new.pickModel", UI::ToastKind::Warning);
  const QueltItems::Typed def = co_await ItemMaking::MakeType(std::move(name), std::move(model));
  if (dialog_ != dialog) co_return;
  // Without a definition the dialog stays and asks again, so dialog_ is cleared only once the type
  // is there.
  if (!def) co_return NewDocument::AskAgain(*dialog, "items");
  dialog_ = nullptr;
  Open(*def);
}

}  // namespace Quelt::Creator
