import { CONTAINER_NAME } from '../homeAssistant'

/**
 * Returns the Docker Compose file for a Home Assistant container beside the hub. Other devices in
 * the home's network reach Home Assistant at `port`.
 */
export const composeSnippet = (port: number | null) =>
  `services:
  homeassistant:
    image: \${HA_REGISTRY:?Name the registry of the image}/home-assistant/home-assistant:stable
    container_name: ${CONTAINER_NAME}
    environment:
      TZ: \${HA_TIMEZONE:-UTC}
    volumes:
      - ha_config:/config
    ports:
      - "\${HA_PORT:-${port ?? 8123}}:8123"
    restart: unless-stopped
    profiles: ["ha"]
    networks:
      - yavo-network

volumes:
  ha_config:

# Start with:
# docker compose --profile ha up -d`
