// Seed stock: how it counts, what moves it, how much there is, and what the user typed to find it. Every workspace has
// its block, whatever edition it works on.
#include "exports.h"
#include "seedfind.h"

void ini_seedfind()
{
    PWS* pws = krt_pws();
    if (!pws->Seedfind)
        pws->Seedfind =
            static_cast<SeedfindStatic*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(SeedfindStatic)));
}

void set_howpak_prompts(u16, PWS* pws, u16 package, u16 place)
{
    if (!pws->Seedfind) return;
    for (auto& pair : pws->Seedfind->package_prompts) {
        if (pair.package && pair.package != package) continue;
        pair = {package, place};
        return;
    }
}

static const krt_export table[] = {SERVICE(10, ini_seedfind),
                                   SERVICE(101, to_uom),
                                   SERVICE(102, to_uomf),
                                   SERVICE(103, ConvertErrorOff),
                                   SERVICE(104, ConvertErrorOn),
                                   SERVICE(105, ToLotUOMf),
                                   SERVICE(106, FromLotUOMf),
                                   SERVICE(107, FromLotCostf),
                                   SERVICE(108, to_lot_uom),
                                   SERVICE(109, from_lot_uom),
                                   SERVICE(110, to_packages),
                                   SERVICE(111, ParseHowpak),
                                   SERVICE(112, NormalizeHowpak),
                                   SERVICE(113, cvtuom),
                                   SERVICE(114, PureliveToBulk),
                                   SERVICE(115, BulkToPurelive),
                                   SERVICE(116, PureliveToBulkf),
                                   SERVICE(117, BulkToPurelivef),
                                   SERVICE(118, GetLotPLS),
                                   SERVICE(119, GetStandardCost),
                                   SERVICE(120, GetCropYear),
                                   SERVICE(121, InterpretShipdte),
                                   SERVICE(122, GetContractPrice),
                                   SERVICE(123, GetRetainsPercent),
                                   SERVICE(124, GetEarlySignup),
                                   SERVICE(125, GetZone),
                                   SERVICE(126, get_halstro_grower_price),
                                   SERVICE(127, GetSafflowerCleaning),
                                   SERVICE(128, seedinvmod),
                                   SERVICE(129, getvarietybook),
                                   ENTRY(130, showvarietybook),
                                   SERVICE(131, LotWarnings),
                                   SERVICE(132, getland),
                                   SERVICE(133, getweed),
                                   SERVICE(134, CompareCropYearToDocYear),
                                   SERVICE(135, CorrectSI),
                                   SERVICE(136, CorrectIC)};
EXPORTS("seedfind", 154, 154, table)
