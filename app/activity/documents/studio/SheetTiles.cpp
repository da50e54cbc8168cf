/*
 * Lets sheets be hung up in a space as boards. AddTemplates registers an upright and a wide board,
 * Boot keeps the toolbox tiles in step with the library, and a pressed tile places the board that
 * fits the sheet's page, with a block that refers to the sheet.
 */
#include "app/activity/documents/studio/SheetTiles.h"

#include "app/activity/documents/QueltDocs.h"
#include "app/activity/screens/ScreenBlock.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/making/toolbox/ToolboxTiles.h"
#include "app/space/elements/ElementTemplates.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"

namespace Quelt::Creator {

namespace {

constexpr const char *Upright = "Sheets/upright", *Wide = "Sheets/wide";  // stored elements name these

// A board with its back at the wall.
void AddBoard(const char* address, Vector2 size) {
  ElementTemplates::AddAt(address, [size](Node& root) {
    constexpr float Thick = 0.035f;  // metres
    // Half the thickness is 0.0175, so the board reaches from z = 0, its back, to z = -0.035. The
    // collider on the root uses the same box.
    const Vector3 middle{0, 0, -Thick / 2}, all{size.x, size.y, Thick};
    Node& board = root.AddChild("Board");
    board.SetLocalPose(middle, {}, all);
    board.Add<MeshRenderer>([](MeshRenderer& drawn) {
      const Own<Material> paint = Material::Of("Standard/Lit");
      paint->SetColor({0.95f, 0.94f, 0.92f, 1});
      drawn.SetMesh(Mesh::Box());
      drawn.SetMaterial(paint);
    });
    root.Add<Collider>([&](Collider& body) { body.SetBox(middle, all); });
  });
}

Task<Ref<RuntimeMadeObject>> Place(std::string reference, CreatorEdit::Spot spot) {
  // Looked up only when it is placed, as the tile holds just the reference. If the library does
  // not know the sheet, nothing is placed.
  const QueltDocs::Store::Typed sheet = QueltDocs::Library().Known(DocRef::SheetId(reference));
  if (!sheet) co_return nullptr;
  const DocBoardBlock shows{.doc = reference, .face = ScreenBlock::Back};
  co_return co_await PrefabPhotonSpawnManager::Place(
      sheet->page == DocDef::Landscape ? Wide : Upright, sheet->Name(),
      {spot.place, Quaternion::Around(Up, spot.heading), One},
      WriteJson({{DocBoardBlock::Block, Record::ToTree(shows, Record::Blocks)}}));
}

void Offer() {
  std::vector<ToolboxTiles::Tile> tiles;
  for (const DocDef& sheet : QueltDocs::Library().Here()) {
    if (sheet.IsKnowledge()) continue;
    // The tile gets its own copy of the reference, because it is used long after this loop.
    tiles.push_back({.id = sheet.Ref(),
                     .icon = "description",
                     .place = [reference = sheet.Ref()](CreatorEdit::Spot spot) { return Place(reference, spot); },
                     .standsOnTables = true,
                     .isOnlyFound = true,
                     .hangs = true,
                     .title = sheet.Name()});
  }
  // Replaces the earlier tiles as a group, so offering again adds no duplicates and sheets that
  // are gone lose theirs.
  ToolboxTiles::Replace(DocRef::OfSheet(""), std::move(tiles));
}

// Another scene may name others.
Task<> ReadAndOffer() {
  // The tiles are made from what the library holds, so the loading must be finished first.
  co_await QueltDocs::Library().LoadHere();
  Offer();
}

}  // namespace

void SheetTiles::AddTemplates() {
  constexpr float Long = 0.84f, Short = 0.6f;  // metres: one reads it from across a table
  // The same two lengths, turned: 0.6 wide and 0.84 high, or the reverse.
  AddBoard(Upright, {Short, Long});
  AddBoard(Wide, {Long, Short});
}

void SheetTiles::Boot() {
  // A toolbox that is wanted loads first; a change to one's own sheets offers at once what is
  // already loaded.
  ToolboxTiles::Wanted->Listen(Action<>([] { ReadAndOffer().Forget(); }));
  QueltDocs::Library().MineChanged.Listen(Action<>(&Offer));
}

}  // namespace Quelt::Creator
