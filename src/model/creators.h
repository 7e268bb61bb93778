// The creators through which the lower rooms make the drawing model's objects.
#pragma once

struct HOOKCONTEXT;

void SymRegisterCreators(HOOKCONTEXT& context);
