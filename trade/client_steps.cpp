// Whose installation this is, and what tailorkit has for him.
#include "client_steps.h"
#include "host.h"

namespace trade
{

template <class Steps>
static const Steps* steps_of(ctext client, Steps ClientSteps::*own)
{
    if (!QuenvaleClient(client)) return nullptr;
    static const auto hand_over = reinterpret_cast<const ClientSteps* (*)()>(krt_find("tailorkit", "client_steps"));
    return hand_over ? &(hand_over()->*own) : nullptr;
}

const TornelSteps* tornel_steps() { return steps_of("TORNEL", &ClientSteps::tornel); }
const BrenholtSteps* brenholt_steps() { return steps_of("Brenholt", &ClientSteps::brenholt); }

}  // namespace trade
