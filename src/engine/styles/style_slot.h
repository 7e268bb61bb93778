// A style that its holder either owns or borrows, and the guard that puts another one there for a
// while.
#pragma once

#include <memory>
#include <utility>

template <class Style> class StyleSlot
{
public:
    explicit StyleSlot(Style* borrowed = nullptr) : style(borrowed) {}

    Style* Get() const { return style; }
    Style* operator->() const { return style; }
    Style& operator*() const { return *style; }
    explicit operator bool() const { return style != nullptr; }
    bool IsOwned() const { return owned != nullptr; }

    void Borrow(Style* other)
    {
        if (other == owned.get()) return; // the same object keeps its owner
        style = other;
        owned.reset();
    }
    void Own(std::unique_ptr<Style> other)
    {
        owned = std::move(other);
        style = owned.get();
    }

private:
    Style* style;
    std::unique_ptr<Style> owned;
};

// Borrows another style until the end of the scope; then the old one is back with its owner.
template <class Style> class StyleGuard
{
public:
    StyleGuard(StyleSlot<Style>& slot, Style* temporary)
        : slot(slot), saved(std::exchange(slot, StyleSlot<Style>(temporary)))
    {
    }
    StyleGuard(const StyleGuard&) = delete;
    StyleGuard& operator=(const StyleGuard&) = delete;
    ~StyleGuard() { slot = std::move(saved); }

private:
    StyleSlot<Style>& slot;
    StyleSlot<Style> saved;
};
