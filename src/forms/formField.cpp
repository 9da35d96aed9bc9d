#include "forms/formField.h"

namespace PDF_Acroform {

CBaseField::~CBaseField() = default;
CSigField::~CSigField() = default;

}  // namespace PDF_Acroform
