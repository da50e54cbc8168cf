#include "app/making/panels/CreatorEdit.h"
#include "app/making/templates/QueltRecipes.h"
#include "app/room/QueltSharedHud.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;
using Quelt::UI::QueltSharedHud;

void StartMakingTemplates(Start& start) {
  start.BeforeFirstScene([] {
    QueltSharedHud::Add(
        QueltSharedHud::Bar::Rail,
        {.name = "Ideas",
         .icon = "lightbulb",
         .tipKey = "ideas.open.tip",
         .press = Action<>([] { QueltRecipes::IsOpen() ? QueltRecipes::Close() : QueltRecipes::Open(); }),
         .shown = &CreatorEdit::Editing,
         .lit = &QueltRecipes::IsOpen});
  });
}
