// How the styles of two objects compare.
#include "model/symbols/style_set.h"

namespace
{

// Slots compare by content, not by pointer: styles through IsEqual, font records through ==, and
// two empty slots match.
template <class Style> bool IsSame(const Style& a, const Style& b)
{
    return a.IsEqual(b);
}
bool IsSame(const FONTREC& a, const FONTREC& b)
{
    return a == b;
}

template <class Style>
bool IsSameOrMissing(const std::unique_ptr<Style>& a, const std::unique_ptr<Style>& b)
{
    return a && b ? IsSame(*a, *b) : !a && !b;
}

} // namespace

// Sets that differ only in their effect count as equal here.
bool STYLESET::IsEqualButEffect(const STYLESET& other) const
{
    return IsSameOrMissing(fill, other.fill) && IsSameOrMissing(line, other.line) &&
           IsSameOrMissing(lineEnd, other.lineEnd) && IsSameOrMissing(font, other.font);
}
