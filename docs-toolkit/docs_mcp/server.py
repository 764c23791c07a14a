"""The agent's tool server for documents."""
