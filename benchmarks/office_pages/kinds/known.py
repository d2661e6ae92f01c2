"""The kinds by name. A kind is a function that sets one on a Paper `p`, with Words `w`."""
SIGN = "(Ký, ghi rõ họ tên)"
KINDS, RARE_KINDS = {}, {}


def kind(draw):
    KINDS[draw.__name__.replace("_", "-")] = draw
    return draw


def rare_kind(draw):
    RARE_KINDS[draw.__name__.replace("_", "-")] = draw
    return draw
