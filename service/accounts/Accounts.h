#pragma once
class Backend;

void AddAccounts(Backend& backend);
void AddRecovery(Backend& backend);  // of forgotten passwords
