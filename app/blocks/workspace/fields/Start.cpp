#include "app/blocks/workspace/fields/ListMakers.h"
#include "app/blocks/workspace/fields/VariableValueField.h"
#include "engine/scene/Program.h"

void StartBlocksWorkspaceFields(Start& start) {
  start.Loaded([] {
    BlockFields::Add<VariableValueField>();
    ListMakers::Register();
  });
}
