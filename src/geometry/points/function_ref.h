// A borrowed callable: scans and walks take their callbacks this way, without an allocation.
#pragma once

#include <memory>
#include <type_traits>
#include <utility>

template <class Signature> class FunctionRef;

// It keeps only an address and a function that knows the type behind it, so the callable must
// outlive every use.
template <class Result, class... Arguments> class FunctionRef<Result(Arguments...)>
{
public:
    // Without the constraint, copying a non-const FunctionRef would choose this constructor and
    // point at that FunctionRef instead of its callable.
    template <class Callable>
        requires(!std::is_same_v<std::remove_cvref_t<Callable>, FunctionRef>)
    FunctionRef(Callable&& callable)
        : object(const_cast<void*>(static_cast<const void*>(std::addressof(callable)))),
          call([](void* object, Arguments... arguments) -> Result {
              return (*static_cast<std::remove_reference_t<Callable>*>(object))(
                  std::forward<Arguments>(arguments)...);
          })
    {
    }

    Result operator()(Arguments... arguments) const
    {
        return call(object, std::forward<Arguments>(arguments)...);
    }

private:
    void* object;
    Result (*call)(void*, Arguments...);
};
