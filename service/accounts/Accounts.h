#pragma once
class Backend;

void AddAccounts(Backend& backend);
void AddAvatars(Backend& backend);   // what people look like, and the page where they choose it
void AddRecovery(Backend& backend);  // of forgotten passwords
